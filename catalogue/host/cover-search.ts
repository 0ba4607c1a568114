/** Asks the public catalogues for covers and for what they know of a release, a film or a book. */
import { fetchOutside } from "../../host/http/fetch-outside";
import type { Fetcher } from "../../host/http/read-body";
import { imageInfo } from "../../host/image/info";
import { isPossibleCover, scaleToJpeg } from "../../host/image/scale";
import { isPlainRecord, objectOf } from "../../shared/json";
import { isLanguage, type Language } from "../../shared/languages";
import { MUSICBRAINZ, OPEN_LIBRARY, WIKIDATA, wikipedia } from "../../shared/service-addresses";
import { createCoverTransfer } from "./cover-transfer";

interface CoverRequestOptions {
  fetcher?: Fetcher;
  now?: () => number;
}

/**
 * Counts every kind of request, pictures and films included, whereas the pace applies to searches
 * alone.
 */
const MOST_REQUESTS = 3;
/** The catalogues ask for one search a second. */
const PACE_MS = 1100;
const LONGEST_QUERY = 500;
const MOST_CAST = 25;
const COVER_SIDE = 400;
const COVER_QUALITY = 82;
/**
 * Measured before the base64 encoding, which makes the text a third longer: 900,000 bytes become
 * 1,200,000 characters.
 */
const MOST_COVER_BYTES = 900_000;
const CAST_MEMBER = "P161";

type Fields = Record<string, unknown>;

/** Every failure's message is a German text for the person who searches. */
export function createCoverRequest1200({ fetcher = fetchOutside, now = Date.now }: CoverRequestOptions = {}) {
  const transfer = createCoverTransfer(fetcher);
  let running = 0;
  // One time for all three catalogues, so a search in one also delays the next search in another.
  let lastQuery = 0;

  async function loadImage(url: unknown): Promise<{ data: string }> {
    const bytes = await transfer.image(String(url));
    const info = imageInfo(bytes);
    if (!info) throw new Error("Ungültiges Cover");
    // Has to come before the scaling, so that a small file claiming huge dimensions is refused
    // without being decoded.
    if (!isPossibleCover(info)) throw new Error("Das Bild ist zu groß.");
    const jpeg = await scaleToJpeg(bytes, COVER_SIDE, COVER_QUALITY).catch((cause) => {
      throw new Error("Ungültiges Cover", { cause });
    });
    if (jpeg.length > MOST_COVER_BYTES) throw new Error("Das Bild ist zu groß.");
    return { data: `data:image/jpeg;base64,${jpeg.toString("base64")}` };
  }

  async function readFilm({ entityId, language }: Fields): Promise<{ film: unknown; cast: unknown }> {
    if (!isEntityId(entityId)) throw new Error("Ungültiger Katalogtreffer.");
    const readEntities = async (ids: readonly string[], props: string) => {
      // The separator is already encoded here: "fr" asks for French, then English.
      const languages = `languages=${languageOf(language)}%7Cen&languagefallback=1`;
      const query = `action=wbgetentities&format=json&props=${props}&${languages}`;
      const answer = await transfer.json(
        `${WIKIDATA}/w/api.php?${query}&ids=${encodeURIComponent(ids.join("|"))}`,
      );
      return objectOf(objectOf(answer).entities);
    };
    // An unknown id leaves the film undefined; castOf then gives an empty list, and the second
    // request is skipped.
    const film = (await readEntities([entityId], "labels%7Cclaims"))[entityId];
    const cast = castOf(film);
    return { film, cast: cast.length > 0 ? await readEntities(cast, "labels") : {} };
  }

  function search({ op, language }: Fields, query: string): Promise<unknown> {
    switch (op) {
      case "musicbrainz":
        return transfer.json(
          `${MUSICBRAINZ}/ws/2/release/?fmt=json&limit=12&query=${encodeURIComponent(query)}`,
        );
      case "wikipedia":
        return transfer.json(
          `${wikipedia(languageOf(language))}/w/api.php?${FILM_SEARCH}&gsrsearch=${encodeURIComponent(`${query} film`)}`,
        );
      case "openlibrary":
        return transfer.json(
          `${OPEN_LIBRARY}/api/books?format=json&jscmd=data&bibkeys=ISBN:${isbnOf(query)}`,
        );
      default:
        throw new Error("Unbekannte Coversuche.");
    }
  }

  function perform(fields: Fields): Promise<unknown> {
    if (fields.op === "image") return loadImage(fields.url);
    if (fields.op === "film") return readFilm(fields);
    const { query } = fields;
    // Thrown synchronously, as are the errors below; the async request() turns them into
    // rejections.
    if (typeof query !== "string" || query.trim() === "" || query.length > LONGEST_QUERY) {
      throw new Error("Bitte einen Suchtext eingeben.");
    }
    const time = now();
    if (time - lastQuery < PACE_MS) throw new Error("Bitte die nächste Coversuche etwas später starten.");
    // Noted before the search is sent, so one that fails uses up its turn too. After a search at
    // 11,100 the next may start at 12,200.
    lastQuery = time;
    return search(fields, query.trim());
  }

  return async function request(fields: unknown): Promise<unknown> {
    if (!isPlainRecord(fields) || running >= MOST_REQUESTS) {
      throw new Error("Bitte die laufende Coversuche abwarten.");
    }
    running++;
    try {
      // The await matters: returning the bare promise would run the finally block at once and free
      // the place while the request is still open.
      return await perform(fields);
    } finally {
      running--;
    }
  };
}

/**
 * Already encoded, so it goes into the address as it stands; only the search text is encoded
 * there.
 */
const FILM_SEARCH = [
  "action=query&format=json&generator=search&gsrnamespace=0&gsrlimit=12",
  "prop=pageimages%7Cpageprops&ppprop=wikibase_item&piprop=thumbnail&pithumbsize=400",
].join("&");

function languageOf(value: unknown): Language {
  return isLanguage(value) ? value : "de";
}

function isEntityId(value: unknown): value is string {
  // A Q and up to 13 digits, the first of them not zero: Q7 passes, Q0 and "nobody" don't.
  return typeof value === "string" && /^Q[1-9]\d{0,12}$/.test(value);
}

function isbnOf(text: string): string {
  const isbn = text.replace(/[\s-]/g, "").toUpperCase();
  // Ten characters, of which the last may be an X, or thirteen digits; "3-16-148410-x" arrives
  // here as "316148410X". Only the form is checked.
  if (!/^(?:\d{9}[\dX]|\d{13})$/.test(isbn)) throw new Error("Für Bücher bitte eine ISBN eingeben.");
  return isbn;
}

/**
 * Everything is optional because the answer comes from outside, and castOf merely assumes this
 * shape without checking it.
 */
interface Claim {
  rank?: string;
  mainsnak?: { datavalue?: { value?: { id?: unknown } } };
}

/** The people that a film names as its cast, each once. */
function castOf(film: unknown): string[] {
  const claims = isPlainRecord(film) && isPlainRecord(film.claims) ? film.claims[CAST_MEMBER] : undefined;
  // A null entry passes the rank filter, as its rank is undefined, and drops out later for want of
  // an id.
  const ids = (Array.isArray(claims) ? (claims as (Claim | null)[]) : [])
    .filter((claim) => claim?.rank !== "deprecated")
    .map((claim) => claim?.mainsnak?.datavalue?.value?.id)
    .filter(isEntityId);
  // Repeats go before the cut, so they take no places from others; the order of the claims is
  // kept.
  return [...new Set(ids)].slice(0, MOST_CAST);
}
