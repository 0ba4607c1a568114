/** The file around a snapshot: the collection that it belongs to, and a checksum. */
import { LONGEST_CLOUD_SCOPE } from "../shared/cloud-folder";
import { exchangeFailure } from "../shared/exchange-failures";
import { canonicalJson, isPlainRecord } from "../shared/json";
import type { LongText } from "../shared/long-text";
import { utf8Bytes, utf8Length } from "../shared/utf8";
import { checkDepth } from "./json-text";
import { type KlangfachSync, LARGEST_SYNC_BYTES, snapshotText, validateSyncSnapshot } from "./sync-snapshot";

/** The digest of a text, or of the canonical JSON of any other value. */
export function sha256Hex(value: unknown): Promise<string> {
  return sha256OfText(typeof value === "string" ? value : canonicalJson(value));
}

export async function sha256OfText(text: LongText): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", utf8Bytes(text)));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** The file's text before and after its checksum. The checksum is that of the text without it. */
export function syncFileParts(scope: string): [before: string, after: string] {
  return [`{"format":"KlangfachSyncFile","schemaVersion":1,"scope":${JSON.stringify(scope)},`, `"snapshot":`];
}

export async function buildSyncFile(snapshot: KlangfachSync, scope: string): Promise<string> {
  validateSyncSnapshot(snapshot);
  if (scope === "" || scope.length > LONGEST_CLOUD_SCOPE) throw new Error("Collection scope missing");
  const [before, after] = syncFileParts(scope);
  const rest = `${after}${snapshotText(snapshot)}}`;
  return `${before}"sha256":"${await sha256OfText([before, rest])}",${rest}`;
}

export function checkFileSize(text: string): void {
  // No character takes more than three bytes for each of its units.
  if (text.length * 3 > LARGEST_SYNC_BYTES && utf8Length(text) > LARGEST_SYNC_BYTES) {
    throw exchangeFailure("too-large", "File too large");
  }
}

export async function readSyncFile(text: string, scope: string): Promise<KlangfachSync> {
  checkFileSize(text);
  checkDepth(text);
  const value: unknown = JSON.parse(text);
  if (
    !isPlainRecord(value) ||
    value.format !== "KlangfachSyncFile" ||
    value.schemaVersion !== 1 ||
    value.scope !== scope ||
    Object.keys(value).some((name) => !MEMBERS.includes(name))
  ) {
    throw exchangeFailure("other-collection", "Different collection scope or unknown file format");
  }
  const { sha256, ...head } = value;
  if ((await sha256Hex(head)) !== sha256) throw exchangeFailure("damaged", "Sync checksum mismatch");
  return validateSyncSnapshot(value.snapshot);
}

const MEMBERS = ["format", "schemaVersion", "scope", "sha256", "snapshot"];
