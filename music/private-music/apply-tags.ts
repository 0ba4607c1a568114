import { isPlainRecord } from "../../shared/json";
import type { MusicRecord1500 } from "../../shared/music";
import type { PreparedIndexRecord1990 } from "../extensions";
import { arr } from "../values";

/** Fills what a record lacks from the package's row of its file. What the user has set stays. */
export function applyPrivateTags6800(
  record: MusicRecord1500,
  row: PreparedIndexRecord1990 | undefined,
  artwork: ReadonlyMap<string, string>,
  tagGenre: (text: string) => string,
  languageCodes: (codes: readonly string[]) => string[],
): void {
  if (!row) return;
  record.title ||= row.title ?? "";
  record.artist ||= row.artist ?? "";
  record.album ||= row.album ?? "";
  if (Number.isInteger(row.year)) record.year ||= row.year ?? null;
  if (row.genre && !record.userGenres && !hasRealValue(record.genres)) {
    record.genres = arr([tagGenre(row.genre)]);
    record.originalGenres = arr([row.genre]);
  }
  if (!record.userLanguages) takeLanguage(record, row, languageCodes);
  if (!record.artwork6800) takeArtwork(record, row.release, artwork);
}

function hasRealValue(values: readonly string[]): boolean {
  return values.some((value) => value !== "" && value !== "unknown");
}

function takeLanguage(
  record: MusicRecord1500,
  { language, languageHint }: PreparedIndexRecord1990,
  languageCodes: (codes: readonly string[]) => string[],
): void {
  if (language?.code && !hasRealValue(record.languages)) {
    const languages = languageCodes([language.code]);
    if (hasRealValue(languages)) {
      record.languages = languages;
      record.originalLanguages = languages;
      record.languageAssignment = { source: language.source ?? "" };
    }
  }
  if (languageHint) record.languageHint6800 = languageHint;
}

function takeArtwork(record: MusicRecord1500, release: unknown, artwork: ReadonlyMap<string, string>): void {
  if (!isPlainRecord(release) || !release.cover || typeof release.album !== "string") return;
  const url = typeof release.key === "string" ? artwork.get(release.key) : undefined;
  if (url) record.artwork6800 = { url, album: release.album, suggested: release.match === "Vorschlag" };
}
