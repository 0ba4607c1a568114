/** What the facts of a recording are called. */
import type { MusicGenre1500 } from "../../../shared/music";
import { languageOptions } from "../../../texts/languages";
import { genreIds } from "../../../texts/music/genres";
import { genreLabelsFor } from "../../../texts/translate";

/** The name of a language tag in the interface, or in the language itself. */
export function languageLabel(tag: string, text: (key: string) => string): string {
  if (tag === "unknown" || tag === "instrumental" || tag === "multilingual") return text(tag);
  return languageOptions.find(({ code }) => code === tag)?.label ?? tag;
}

/** A genre whose name the user changed keeps that name. */
function genreLabel(genre: { id: string; name: string }, language: string): string {
  const isUnchanged = genreIds.get(genre.id) === genre.name;
  return (isUnchanged && genreLabelsFor(language).get(genre.id)) || genre.name;
}

/** Genres to choose from, in the order of their names. */
export function genreOptions(
  genres: readonly Pick<MusicGenre1500, "id" | "name">[],
  language: string,
): { id: string; label: string }[] {
  return genres
    .map((genre) => ({ id: genre.id, label: genreLabel(genre, language) }))
    .sort((a, b) => a.label.localeCompare(b.label, language));
}

export function bitrateText(bitrate: number | null | undefined, unknown: string): string {
  return bitrate ? `${Math.round(bitrate / 1000)} kbit/s` : unknown;
}

/** The bit rates of several files; nothing where none is known. */
export function bitrateLabel(min: number | null, max: number | null): string | undefined {
  if (!min || !max || !Number.isFinite(min + max) || min < 0 || max < min) return undefined;
  const [low, high] = [min, max].map((bitrate) => Math.round(bitrate / 1000));
  return low === high ? `${low} kbit/s` : `${low}–${high} kbit/s`;
}
