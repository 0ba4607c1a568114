/** Finds covers on the web, in the catalogue that suits the medium. */
import type { Language } from "../../shared/languages";
import { fetchDiscogsRelease, searchDiscogs } from "../../ui/shell/base/discogs-requests";
import { paced } from "../discogs/paced";
import { searchCatalogue } from "./cover-requests";
import {
  type CoverResult,
  discogsCoverResults,
  musicBrainzResults,
  openLibraryResults,
  releaseCoverResults,
  wikipediaResults,
} from "./cover-results";

export type CoverProvider = "Discogs" | "MusicBrainz" | "Open Library" | "Wikipedia";
export type CoverMedia = "music" | "video" | "photo";

/** The first one is asked unless another is chosen. */
export const coverProviders: Readonly<Record<CoverMedia, readonly CoverProvider[]>> = {
  music: ["Discogs", "MusicBrainz"],
  photo: ["Open Library"],
  video: ["Wikipedia"],
};

const AMERICAN_DIGITS = 12;

interface CoverSearch {
  provider: CoverProvider;
  text: string;
  /** A barcode that was read; then it counts, and not the text. */
  articleNumber: string;
  /** The medium's own release, when the text says nothing else than the medium does. */
  release: number | undefined;
  language: Language;
}

export async function searchCovers(search: CoverSearch): Promise<CoverResult[]> {
  const { provider, text, articleNumber, language } = search;
  switch (provider) {
    case "Discogs":
      return searchDiscogsCovers(search);
    case "MusicBrainz": {
      const query = musicBrainzQuery(text, articleNumber);
      return musicBrainzResults(await searchCatalogue({ op: "musicbrainz", query }));
    }
    case "Open Library":
      return openLibraryResults(await searchCatalogue({ op: "openlibrary", query: text }));
    case "Wikipedia":
      return wikipediaResults(await searchCatalogue({ op: "wikipedia", query: text, language }), language);
  }
}

async function searchDiscogsCovers({ text, articleNumber, release }: CoverSearch): Promise<CoverResult[]> {
  if (release) return releaseCoverResults(await paced(() => fetchDiscogsRelease(release)));
  const ask = (code: string) => paced(() => searchDiscogs(code || text, 1, code));
  const { results } = await ask(articleNumber);
  if (results.length > 0 || articleNumber.length !== AMERICAN_DIGITS) return discogsCoverResults(results);
  // Some have entered the number as a scanner reads it.
  return discogsCoverResults((await ask(`0${articleNumber}`)).results);
}

/**
 * Words alone MusicBrainz looks for in titles only. It takes "AC/DC" and "Help!" for orders that make no sense, and "NOT"
 * for one that does.
 */
export function musicBrainzQuery(text: string, articleNumber: string): string {
  if (articleNumber) return `barcode:${articleNumber}`;
  const words = text.toLowerCase().replace(/[-+&|!(){}[\]^"~*?:\\/]/g, "\\$&");
  return `release:(${words}) artist:(${words})`;
}
