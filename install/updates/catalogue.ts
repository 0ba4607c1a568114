/** The maker's list of published files, in which a program finds its next build. */
import { isSha256InAnyCase, isWholeNumber } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";
import { CHANNEL, FORMAT } from "../package-contract";
import { versionParts } from "../versions";
import { MAX_ZIP_BYTES } from "../zip-entries";
import { PROGRAM_PATH1501, PROGRAM_URL1501 } from "./addresses";

const LEAST_PACKAGE_BYTES = 10_000;

export interface Release {
  readonly version: string;
  readonly versionCode: number;
  readonly build: string;
  readonly bytes: number;
  readonly sha256: string;
  readonly channel: typeof CHANNEL;
  readonly url: string;
}

/** The program's entry, as the package maker writes it. */
export interface CatalogueEntry {
  readonly id: typeof CHANNEL;
  readonly available: true;
  readonly product: "KF";
  readonly build: string;
  readonly platform: "windows";
  readonly edition: "demo";
  readonly path: typeof PROGRAM_PATH1501;
  readonly package_format: typeof FORMAT;
  readonly metadata_status: "current" | "verified_snapshot";
  readonly version_code: number;
  readonly bytes: number;
  readonly sha256: string;
  readonly version: string;
}

/** A server at maintenance, or a hotel's network, answers with a page. */
export function parseCatalogue(answer: Buffer): unknown {
  try {
    return JSON.parse(answer.toString("utf8"));
  } catch {
    return undefined;
  }
}

export function validateMetadata1200(catalogue: unknown): Release {
  const isCurrent =
    isPlainRecord(catalogue) &&
    catalogue.schema === 1 &&
    catalogue.snapshot !== true &&
    Array.isArray(catalogue.files);
  if (!isCurrent) throw new Error("Keine aktuellen Update-Metadaten verfügbar");
  const entries = (catalogue.files as unknown[]).filter((file) => isPlainRecord(file) && file.id === CHANNEL);
  const [entry] = entries;
  if (entries.length !== 1) throw new Error("Keine eindeutigen DIZ-Programmupdate-Metadaten gefunden");
  if (!isProgramEntry(entry)) {
    throw new Error("Die veröffentlichte DIZ-Programmversion ist nicht zuverlässig bestimmbar");
  }
  const { version, version_code: versionCode, build, bytes, sha256 } = entry;
  versionParts(version);
  return {
    version,
    versionCode,
    build,
    bytes,
    sha256: sha256.toLowerCase(),
    channel: CHANNEL,
    url: PROGRAM_URL1501,
  };
}

function isProgramEntry(entry: unknown): entry is CatalogueEntry {
  return (
    isPlainRecord(entry) &&
    entry.available === true &&
    entry.product === "KF" &&
    /^A\d{10}$/.test(String(entry.build)) &&
    entry.platform === "windows" &&
    entry.edition === "demo" &&
    entry.path === PROGRAM_PATH1501 &&
    entry.package_format === FORMAT &&
    (entry.metadata_status === "current" || entry.metadata_status === "verified_snapshot") &&
    isWholeNumber(entry.version_code, 1) &&
    isWholeNumber(entry.bytes, LEAST_PACKAGE_BYTES, MAX_ZIP_BYTES) &&
    isSha256InAnyCase(entry.sha256)
  );
}
