/** What the catalogues answer, as rows to choose from. An answer of another shape gives fewer rows, never a failure. */

import type { CoverSource } from "../../records/record";
import type { DiscogsRelease } from "../../records/release";
import { releasePage } from "../../shared/discogs";
import { isPlainRecord, objectOf, recordsOf } from "../../shared/json";
import { COVER_ART_ARCHIVE, isCoverHost, MUSICBRAINZ, wikipedia } from "../../shared/service-addresses";
import { type DiscogsSearchResult, safeDiscogsImage } from "../../ui/shell/base/discogs-requests";

export interface CoverResult {
  /** Unique within its list. */
  key: string;
  title: string;
  artist: string;
  year: string;
  format: string;
  /** Where preview and cover are; empty when there is none. */
  image: string;
  /** What a medium with this cover says of its origin. */
  source: CoverSource;
  /** A film's item in the public knowledge base. */
  entityId?: string;
  /** All that is known of a book. */
  book?: Record<string, unknown>;
}

/** The pictures of one release. */
export function releaseCoverResults(release: DiscogsRelease): CoverResult[] {
  const { id, title = "", artists, year, formats, images = [] } = release;
  return images
    .map(({ uri }) => safeDiscogsImage(uri))
    .filter((image) => image !== "")
    .map((image, place) => ({
      key: `discogs:${id}:${place}`,
      title,
      artist: joined(artists),
      year: textOrNumber(year),
      format: joined(formats),
      image,
      source: { provider: "Discogs", url: releasePage(id), title, release_id: String(id) },
    }));
}

export function discogsCoverResults(results: readonly DiscogsSearchResult[]): CoverResult[] {
  return results.flatMap(({ id, title, year, country, format, cover_image, thumb }) => {
    const image = safeDiscogsImage(cover_image || thumb);
    if (!image) return [];
    return {
      key: `discogs:${id}`,
      title,
      artist: "",
      year: textOrNumber(year),
      format: [country, ...listOf(format).map(textOrNumber)].filter(Boolean).join(" · "),
      image,
      source: { provider: "Discogs", url: releasePage(id), title, release_id: String(id) },
    };
  });
}

export function musicBrainzResults(answer: unknown): CoverResult[] {
  return recordsOf(fieldOf(answer, "releases")).flatMap((release) => {
    const id = textOrNumber(release.id);
    if (!/^[0-9a-f-]{36}$/.test(id)) return [];
    const title = textOrNumber(release.title);
    const artists = recordsOf(release["artist-credit"]).map(
      ({ name, artist }) => textOrNumber(name) || textOrNumber(fieldOf(artist, "name")),
    );
    return {
      key: `mb:${id}`,
      title,
      artist: artists.join(", "),
      year: textOrNumber(release.date),
      format: textOrNumber(release.country),
      image: `${COVER_ART_ARCHIVE}/release/${id}/front-250`,
      source: {
        provider: "Cover Art Archive / MusicBrainz",
        url: `${MUSICBRAINZ}/release/${id}`,
        title,
        release_id: id,
      },
    };
  });
}

export function openLibraryResults(answer: unknown): CoverResult[] {
  return recordsOf(Object.values(objectOf(answer))).map((book) => {
    const title = textOrNumber(book.title);
    const { medium, large } = objectOf(book.cover);
    return {
      key: textOrNumber(book.key),
      title,
      artist: joined(book.authors),
      year: textOrNumber(book.publish_date),
      format: joined(book.publishers),
      image: textOrNumber(medium) || textOrNumber(large),
      source: { provider: "Open Library", url: textOrNumber(book.url), title },
      book,
    };
  });
}

/** Articles about films, in the order of their numbers. */
export function wikipediaResults(answer: unknown, language: string): CoverResult[] {
  const pages = fieldOf(fieldOf(answer, "query"), "pages");
  return recordsOf(Object.values(objectOf(pages)))
    .toSorted((a, b) => Number(a.pageid) - Number(b.pageid))
    .flatMap(({ pageid, title: name, pageprops, thumbnail }) => {
      const entityId = textOrNumber(fieldOf(pageprops, "wikibase_item"));
      const image = textOrNumber(fieldOf(thumbnail, "source"));
      const isOurs = URL.canParse(image) && isCoverHost(new URL(image).hostname);
      if (!entityId && !isOurs) return [];
      const title = textOrNumber(name);
      return {
        key: `wiki:${pageid}`,
        title,
        artist: "",
        year: "",
        format: "Wikipedia",
        image: isOurs ? image : "",
        source: { provider: "Wikipedia", url: `${wikipedia(language)}/?curid=${pageid}`, title },
        ...(entityId && { entityId }),
      };
    });
}

export function fieldOf(value: unknown, name: string): unknown {
  return isPlainRecord(value) ? value[name] : undefined;
}

/** Numbers count as texts; anything else is none. */
export function textOrNumber(value: unknown): string {
  return typeof value === "string" || typeof value === "number" ? String(value) : "";
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The names in a list of people, companies or formats. */
function joined(value: unknown): string {
  return recordsOf(value)
    .map(({ name }) => textOrNumber(name))
    .filter(Boolean)
    .join(", ");
}
