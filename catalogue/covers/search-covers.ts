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

export interface CoverSearch {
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
      const query = articleNumber ? `barcode:${articleNumber}` : text;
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
  const { results } = await paced(() => searchDiscogs(articleNumber || text, 1, articleNumber));
  return discogsCoverResults(results);
}
