/** How the music list is shown and filtered, kept over restarts. */
import type { MusicSortKey } from "../../../shared/music";
import { readStored, writeStored } from "../../shell/base/storage";

/**
 * `as const` keeps the single names, from which the type of `sortBy` is made, and `satisfies`
 * stops the build when one of them is no sort key of the library.
 */
export const musicSortKeys = [
  "artist",
  "title",
  "year",
  "genre",
  "album",
] as const satisfies readonly MusicSortKey[];

export interface MusicListPreferences {
  mode: "infinite" | "pages";
  sortBy: (typeof musicSortKeys)[number];
  direction: "asc" | "desc";
}

/** Null stands for "all"; an empty list chooses nothing. */
export interface MusicFilters {
  genres: readonly string[] | null;
  languages: readonly string[] | null;
  media: readonly string[] | null;
}

/**
 * Also names what the first picture of the next start depends on: a change of this value makes
 * that picture void.
 */
export const LIST_PREFERENCES_KEY = "kf-music-list1604";
const FILTERS_KEY = "kf-music-filters1602";

function readObject(key: string): Record<string, unknown> {
  try {
    const value = JSON.parse(readStored(key) ?? "{}");
    // Text such as `null` or `5` is valid JSON but has no fields. An array passes, and its named
    // fields then read as undefined.
    return typeof value === "object" && value !== null ? value : {};
  } catch {
    return {};
  }
}

/**
 * Each field is checked by itself, so a bad one costs only its own value: mode "pages" with an
 * unknown `sortBy` gives pages, artist, asc.
 */
export function readMusicListPreferences1604(): MusicListPreferences {
  const { direction, mode, sortBy } = readObject(LIST_PREFERENCES_KEY);
  return {
    mode: mode === "pages" ? "pages" : "infinite",
    sortBy: musicSortKeys.find((key) => key === sortBy) ?? "artist",
    direction: direction === "desc" ? "desc" : "asc",
  };
}

export function saveMusicListPreferences1604({ direction, mode, sortBy }: MusicListPreferences): void {
  writeStored(LIST_PREFERENCES_KEY, JSON.stringify({ mode, sortBy, direction }));
}

export function readMusicFilters1602(): MusicFilters {
  const stored = readObject(FILTERS_KEY);
  // Anything but an array becomes null, which is "all". Entries that are no text drop out: ["Pop",
  // 3] gives ["Pop"], but [3] gives an empty list, which chooses nothing.
  const texts = (value: unknown) =>
    Array.isArray(value) ? value.filter((item): item is string => typeof item === "string") : null;
  return { genres: texts(stored.genres), languages: texts(stored.languages), media: texts(stored.media) };
}

export function saveMusicFilters({ genres, languages, media }: MusicFilters): void {
  writeStored(FILTERS_KEY, JSON.stringify({ genres, languages, media }));
}
