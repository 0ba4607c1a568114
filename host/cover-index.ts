import { createHash } from "node:crypto";
import { isDiscogsImage } from "../shared/discogs";
import { CodedError } from "../shared/errors";

const MOST_COVERS = 5000;
const DIGEST = /^[0-9a-f]{64}$/;
const IMAGE_TYPES: readonly unknown[] = ["image/jpeg", "image/png", "image/webp"];

interface CoverEntry {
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

function isDigest(value: unknown): value is string {
  return typeof value === "string" && DIGEST.test(value);
}

function readEntry(key: string, value: unknown): CoverEntry {
  const { url, sha256, mime } = (value ?? {}) as Partial<CoverEntry>;
  const keyFits = isDiscogsImage(url) && createHash("sha256").update(url).digest("hex") === key;
  if (!keyFits || !isDigest(sha256) || !IMAGE_TYPES.includes(mime)) {
    throw new CodedError("data_invalid", "Ein vorhandener Coververweis ist ungültig.");
  }
  return { url, sha256, mime: mime as string };
}

/** Takes the cover list out of the Discogs settings, where earlier versions kept it. */
export function coverIndex(settings: Readonly<Record<string, unknown>> | undefined): CoverIndex {
  const covers = settings ? settings.covers : {};
  const isObject = typeof covers === "object" && covers !== null && !Array.isArray(covers);
  const entries = isObject ? Object.entries(covers) : [];
  if (!isObject || entries.length > MOST_COVERS) {
    throw new CodedError("data_invalid", "Das vorhandene Coververzeichnis ist ungültig.");
  }
  return {
    format: "DIZ-PORTABLE-COVERS-1",
    version: 1,
    covers: Object.fromEntries(entries.map(([key, value]) => [key, readEntry(key, value)])),
  };
}
