/** How texts name genres: in tags, which may bring new ones, and where two values are compared. */
import type { MusicGenre1500 } from "../shared/music";
import { norm } from "../shared/text";
import type { Catalogue } from "./catalogue/catalogue";
import { idFor, remember } from "./values";

export interface TagGenres {
  /** The genre of a tag; an unknown tag makes a new one. */
  genreForTag(text: string): string;
  /** Genres were renamed, added or removed. */
  forgetTagGenres(): void;
}

/** The longest name that the list of genres takes. */
export const LONGEST_GENRE_NAME = 100;

function isUnknown(fold: string): boolean {
  return fold === "unknown" || fold === "unbekannt";
}

function withoutSpaces(fold: string): string {
  return fold.replaceAll(" ", "");
}

/** Everything that names a genre, folded. */
function foldsOf({ id, name, tagAliases }: MusicGenre1500): string[] {
  return [id, name, ...tagAliases].map(norm);
}

export function createTagGenres(catalogue: Catalogue): TagGenres {
  let list: MusicGenre1500[] | undefined;
  /** The genres' ids by what names them, folded and without spaces; the first genre of the list wins. */
  const ids = new Map<string, string>();

  function index(genre: MusicGenre1500): void {
    for (const fold of foldsOf(genre)) {
      const key = withoutSpaces(fold);
      if (!ids.has(key)) ids.set(key, genre.id);
    }
  }

  function add(text: string, name: string): string {
    const genre = { id: `tag-${idFor(text)}`, name, enabled: true, tagAliases: [text] };
    catalogue.genres.push(genre);
    catalogue.touch();
    index(genre);
    return genre.id;
  }

  return {
    genreForTag(text) {
      const fold = norm(text);
      if (isUnknown(fold)) return "unknown";
      if (list !== catalogue.genres) {
        list = catalogue.genres;
        ids.clear();
        list.forEach(index);
      }
      const name = text.slice(0, LONGEST_GENRE_NAME);
      return ids.get(withoutSpaces(fold)) ?? ids.get(withoutSpaces(norm(name))) ?? add(text, name);
    },
    forgetTagGenres() {
      list = undefined;
    },
  };
}

/**
 * Gives the function that tells for a value which genre it means: the genre's id, "unknown" however that is written,
 * or the value's own fold where no genre of the list has that name.
 */
export function genreIndex(genres: readonly MusicGenre1500[]): (value: string) => string {
  const byId = new Map<string, string>();
  const byFold = new Map<string, string>();
  for (const genre of genres) {
    const identity = isUnknown(norm(genre.name)) ? "unknown" : genre.id;
    byId.set(genre.id, identity);
    for (const fold of foldsOf(genre)) {
      for (const key of [fold, withoutSpaces(fold)]) if (!byFold.has(key)) byFold.set(key, identity);
    }
  }

  return remember((value) => {
    const known = byId.get(value);
    if (known !== undefined) return known;
    const fold = norm(value);
    if (isUnknown(fold)) return "unknown";
    return byFold.get(fold) ?? byFold.get(withoutSpaces(fold)) ?? fold;
  });
}
