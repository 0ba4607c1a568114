import { isWholeNumber } from "../shared/checks";
import { isPlainRecord } from "../shared/json";
import { validateDiscogsRelease } from "../ui/collection/rules/release";
import { isListOf, isValidTrack } from "../ui/collection/rules/validate";
import type { CatalogRow, ReleaseDetails } from "./catalogue-kinds";

const MOST_RELEASES = 100_000;

export function validateDiscogsCatalog(value: unknown): asserts value is CatalogRow[] {
  if (!Array.isArray(value) || value.length > MOST_RELEASES || !value.every(isCatalogRow)) {
    throw new Error("Ungültiger Discogs-Katalog");
  }
}

function isCatalogRow(value: unknown): value is CatalogRow {
  return (
    isPlainRecord(value) &&
    [value.Artist, value.Title, value.Format].every((text) => typeof text === "string") &&
    (typeof value.release_id === "number" || typeof value.release_id === "string") &&
    isWholeNumber(Number(value.release_id), 1) &&
    isListOf(value.tracks, isValidTrack) &&
    [value.Released, value.Label, value["Catalog#"], value.cover].every(
      (text) => text === undefined || typeof text === "string",
    )
  );
}

/** Fails unless the value holds valid releases under their ids. */
export function validateReleaseDetails(value: unknown): asserts value is ReleaseDetails {
  const entries = isPlainRecord(value) ? Object.entries(value) : undefined;
  if (entries === undefined || entries.length > MOST_RELEASES || !entries.every(isReleaseEntry)) {
    throw new Error("Ungültige Discogs-Ausgabe");
  }
}

function isReleaseEntry([key, release]: [string, unknown]): boolean {
  return (
    /^[1-9]\d*$/.test(key) &&
    isPlainRecord(release) &&
    release.id === Number(key) &&
    validateDiscogsRelease(release).length === 0
  );
}
