/** What a catalogue knows of a book or a film, as suggestions that a person looks over. */

import { recordsOf } from "../../shared/json";
import type { Language } from "../../shared/languages";
import { WIKIDATA } from "../../shared/service-addresses";
import { yearsIn } from "../years";
import { requestCover1200 } from "./cover-requests";
import { type CoverResult, fieldOf, textOrNumber } from "./cover-results";

export interface CatalogPreview {
  title: string;
  year: string;
  /** Who may be entered as the person. */
  people: string[];
  person: string;
  /** The catalogue's own page. */
  source: string;
}

const PUBLISHED = "P577";

/** Nothing for a result that the catalogue says no more about. */
export async function readCatalogDetails(
  { title, artist, source, book, entityId }: CoverResult,
  language: Language,
): Promise<CatalogPreview | undefined> {
  if (book) {
    const [year = "", ...others] = yearsIn(textOrNumber(book.publish_date));
    return { title, year: others.length > 0 ? "" : year, people: [], person: artist, source: source.url };
  }
  if (!entityId) return undefined;
  const answer = await requestCover1200({ op: "film", entityId, language });
  return {
    title: title.replace(/\s*\((?:film|\d{4})(?:,[^)]*)?\)\s*$/i, "").trim(),
    year: firstYearOf(fieldOf(answer, "film")),
    people: namesOf(fieldOf(answer, "cast"), language),
    person: "",
    source: `${WIKIDATA}/wiki/${entityId}`,
  };
}

function firstYearOf(film: unknown): string {
  const years = recordsOf(fieldOf(fieldOf(film, "claims"), PUBLISHED))
    .filter(({ rank }) => rank !== "deprecated")
    .map(({ mainsnak }) => textOrNumber(fieldOf(fieldOf(fieldOf(mainsnak, "datavalue"), "value"), "time")))
    .flatMap((time) => /^\+(\d{4})-/.exec(time)?.[1] ?? []);
  return years.sort()[0] ?? "";
}

function namesOf(cast: unknown, language: Language): string[] {
  return recordsOf(Object.values((cast ?? {}) as object))
    .map(({ labels }) => {
      const label = (of: string) => textOrNumber(fieldOf(fieldOf(labels, of), "value"));
      return label(language) || label("en");
    })
    .filter(Boolean);
}
