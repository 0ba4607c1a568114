/** The user's list of genres. */
import { CodedError } from "../../shared/errors";
import { isPlainRecord, objectOf, sameValue } from "../../shared/json";
import type { MusicGenre1500 } from "../../shared/music";
import { norm } from "../../shared/text";
import { LONGEST_GENRE_NAME } from "../genres";
import type { Library, MusicHandlers } from "../library";
import { arr, clone } from "../values";
import type { SaveChanges } from "./save-changes";
import { withUnknown } from "./update-records";

const MOST_NEW_GENRES = 1000;

export function createGenreList(library: Library, saveChanges: SaveChanges): MusicHandlers<"genres"> {
  const { catalogue } = library;

  /** A scan may have added genres since whoever edited the list saw it; those stay. */
  function withUnseen(edited: readonly MusicGenre1500[], seen: unknown): MusicGenre1500[] {
    if (!Array.isArray(seen)) return [...edited];
    const known = new Set([...seen, ...edited.map(({ id }) => id)]);
    const unseen = new Map(
      catalogue.genres.filter(({ id }) => !known.has(id)).map((genre) => [norm(genre.name), genre]),
    );
    // A new one of the same name has no titles yet, but that of the scan may have some.
    const isTaken = ({ id, name }: MusicGenre1500) => !seen.includes(id) && unseen.has(norm(name));
    return [...edited.filter((genre) => !isTaken(genre)), ...unseen.values()];
  }

  async function save(value: unknown, seen: unknown): Promise<void> {
    const earlier = new Map(catalogue.genres.map((genre) => [genre.id, genre]));
    const genres = withUnseen(checkedGenres(value, earlier), seen);
    if (sameValue(genres, catalogue.genres)) return saveChanges(false);
    const kept = new Set(genres.map(({ id }) => id));
    const isGone = (id: string) => earlier.has(id) && !kept.has(id);
    for (const record of catalogue.records.values()) {
      if (record.genres.some(isGone)) record.genres = withUnknown(record.genres.filter((id) => !isGone(id)));
    }
    catalogue.genres = genres;
    library.records.forgetTagGenres();
    await saveChanges(true, catalogue.touchTogether);
  }

  return {
    async genres({ genres, operation, seen }) {
      if (operation === "save") await save(genres, seen);
      return {
        genres: clone(catalogue.genres),
        enabledGenreIds: catalogue.genres.filter(({ enabled }) => enabled).map(({ id }) => id),
      };
    },
  };
}

/** Scans add genres without a limit, and the page sends its whole list, so the limit counts only those it adds. */
function checkedGenres(value: unknown, earlier: ReadonlyMap<string, MusicGenre1500>): MusicGenre1500[] {
  const rows: unknown[] = Array.isArray(value) ? value : [];
  const added = rows.filter((row) => !isPlainRecord(row) || !earlier.has(row.id as string));
  if (!Array.isArray(value) || added.length > MOST_NEW_GENRES) {
    throw new CodedError("invalid_genres", "Invalid genre list");
  }
  const genres = rows.map((row) => {
    const { enabled, id, name } = objectOf(row);
    const text = typeof name === "string" ? name.trim() : "";
    if (typeof id !== "string" || text === "" || text.length > LONGEST_GENRE_NAME) {
      throw new CodedError("invalid_genres", "Genre name and stable ID required");
    }
    const known = earlier.get(id);
    const tagAliases = known ? arr([...known.tagAliases, known.name]) : [];
    return { id, name: text, enabled: enabled !== false, tagAliases };
  });
  const ids = new Set(genres.map(({ id }) => id));
  const names = new Set(genres.map(({ name }) => norm(name)));
  if (ids.size < genres.length || names.size < genres.length) {
    throw new CodedError("duplicate_genre", "Genre IDs and names must be unique");
  }
  return genres;
}
