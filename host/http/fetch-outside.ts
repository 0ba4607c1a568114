/**
 * Asks the world outside. Where a virus scanner or a company looks into encrypted connections, their certificates come
 * from an issuer that Windows knows and Node's own list doesn't.
 */
import tls from "node:tls";
import { errorCode } from "../../shared/errors";
import type { Fetcher } from "./read-body";

/** What Node says of a certificate whose issuer it doesn't know. */
const UNKNOWN_ISSUER = new Set([
  "DEPTH_ZERO_SELF_SIGNED_CERT",
  "SELF_SIGNED_CERT_IN_CHAIN",
  "UNABLE_TO_GET_ISSUER_CERT",
  "UNABLE_TO_GET_ISSUER_CERT_LOCALLY",
  "UNABLE_TO_VERIFY_LEAF_SIGNATURE",
]);

/** Older ones of Node don't have them. */
type Certificates = typeof tls & {
  getCACertificates?(kind: "default" | "system"): string[];
  setDefaultCACertificates?(certificates: readonly string[]): void;
};

let knowsSystem = false;

/** Reading the system's list takes a while, which only those wait for who need it. */
function trustSystem(): void {
  const certificates: Certificates = tls;
  if (knowsSystem || !certificates.getCACertificates) return;
  knowsSystem = true;
  const [own, system] = [certificates.getCACertificates("default"), certificates.getCACertificates("system")];
  certificates.setDefaultCACertificates?.([...own, ...system]);
}

export const fetchOutside: Fetcher = async (address, options) => {
  try {
    return await fetch(address, options);
  } catch (error) {
    const code = errorCode((error as { cause?: unknown }).cause);
    if (!UNKNOWN_ISSUER.has(code ?? "")) throw error;
    trustSystem();
    return fetch(address, options);
  }
};
