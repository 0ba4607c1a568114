import { createHash } from "node:crypto";

/** The digest of what is in memory already; `hashFile` reads a file piece by piece. */
export function sha256Hex(content: string | Uint8Array): string {
  return createHash("sha256").update(content).digest("hex");
}
