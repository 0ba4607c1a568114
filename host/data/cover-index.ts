import { isSha256Hex } from "../../shared/checks";
import { isDiscogsImage } from "../../shared/discogs";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import { sha256Hex } from "../files/sha256";

export const MOST_COVERS = 5000;
const IMAGE_TYPES: readonly unknown[] = ["image/jpeg", "image/png", "image/webp"];

export interface CoverEntry {
  readonly url: string;
  readonly sha256: string;
  readonly mime: string;
}

/** The list of cached covers that travels with the data folder. */
export interface CoverIndex {
  readonly format: "DIZ-PORTABLE-COVERS-1";
  readonly version: 1;
  readonly covers: Readonly<Record<string, CoverEntry>>;
}

/** The name of a cover in the list and of its file. */
export function coverKey(url: string): string {
  return sha256Hex(url);
}

export function isCoverEntry(key: string, value: unknown): value is CoverEntry {
  const { url, sha256, mime } = (value ?? {}) as Partial<CoverEntry>;
  return isDiscogsImage(url) && coverKey(url) === key && isSha256Hex(sha256) && IMAGE_TYPES.includes(mime);
}

function readEntry(key: string, value: unknown): CoverEntry {
  if (!isCoverEntry(key, value)) {
    throw new CodedError("data_invalid", "Ein vorhandener Coververweis ist ungültig.");
  }
  const { url, sha256, mime } = value;
  return { url, sha256, mime };
}

/** Takes the cover list out of the Discogs settings, where earlier versions kept it. */
export function coverIndex(settings: Readonly<Record<string, unknown>> | undefined): CoverIndex {
  const covers = settings ? settings.covers : {};
  if (!isPlainRecord(covers) || Object.keys(covers).length > MOST_COVERS) {
    throw new CodedError("data_invalid", "Das vorhandene Coververzeichnis ist ungültig.");
  }
  return createCoverIndex(
    Object.fromEntries(Object.entries(covers).map(([key, value]) => [key, readEntry(key, value)])),
  );
}

export function createCoverIndex(covers: CoverIndex["covers"]): CoverIndex {
  return { format: "DIZ-PORTABLE-COVERS-1", version: 1, covers };
}
