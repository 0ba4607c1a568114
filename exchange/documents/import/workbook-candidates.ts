/** Puts the media of a workbook together: their table, their songs on other sheets, and what no cell could hold. */
import { isWholeNumber } from "../../../shared/checks";
import { isPlainRecord, sameValue } from "../../../shared/json";
import type {
  BookDetails,
  MediaRecord,
  MediaTrack,
  ReleaseIdentifier,
} from "../../../ui/collection/rules/record";
import { isValidTrack } from "../../../ui/collection/rules/validate";
import { releaseLists } from "../export/cells";
import { DATA_HEADERS, XLSX_MARKER } from "../export/columns";
import type { WorkbookTable } from "../sheets/workbook-table";
import type { AlbumFields, ImportCandidate, ImportSource1010 } from "./candidate";
import { completeTracks } from "./complete-tracks";
import { type DetailLine, editContents, readDetailLines, withDetails } from "./detail-edits";
import { withShownAuthor, withShownBarcodes } from "./edited-cells";
import { defaultColumnMapping, importLimits } from "./fields";
import { adviceForSongs, isAtPlaceOf, placeOf, separateCopies } from "./join-lines";
import { INVALID_TRACKS } from "./line-track";
import { sameTextIn } from "./retyped-cells";
import { parseStrictJson } from "./strict-json";
import { readLines, type TableOrigin } from "./table-candidates";
import { nameOf, type SongField, songColumns } from "./track-origins";

const extraFields = [
  "cover_back",
  "cover_back_source",
  "record_format",
  "book",
  "video",
  "cover",
  "cover_source",
  "archive_source",
  "location_pending",
  ...releaseLists,
] as const satisfies readonly (keyof MediaRecord)[];

const MOST_PARTS = 1000;
const INVALID_DATA = "Ungültige Zusatzdaten";

/** The message that ends in the titles of songs of which nobody can tell where they belong. */
export const SONGS_WITHOUT_MEDIUM = "Lieder ohne ihr Medium werden nicht übernommen: ";
/** So many are named. */
const MOST_NAMED = 20;

export function workbookCandidates(
  tables: readonly WorkbookTable[],
): Pick<ImportSource1010, "candidates" | "warnings"> {
  const albumTables = tables.filter(isAlbumTable);
  const isOwn = albumTables.some(({ headers }) => headers.includes(XLSX_MARKER));
  const read = (table: WorkbookTable, origin: TableOrigin) =>
    readLines(table, defaultColumnMapping(table), table.name, origin);
  const media = albumTables.flatMap((table) => read(table, {}));
  if (media.length > importLimits.media) throw new Error("Import hat zu viele Tonträger");

  const byId = Map.groupBy(media.keys(), (index) => media[index]?.album.id ?? "");
  byId.delete("");
  const data = tables.find(({ headers }) => sameValue(headers, DATA_HEADERS));
  const extras = data ? readExtras(data) : new Map<string, Record<string, unknown>>();

  const details = readDetailLines(tables);

  const byPlace = Map.groupBy(media.keys(), (index) => placeOf(media[index]?.album ?? {}));
  const lostSongs: MediaTrack[] = [];
  const songTables = tables.filter(isSongTable);
  for (const songs of songTables.flatMap((table) => read(table, { isOwn }))) {
    const { tracks = [], errors } = songs;
    const id = songs.album.id ?? "";
    // Who adds a song sees where its medium stands, and may leave out the id.
    const known = (id === "" ? byPlace.get(placeOf(songs.album)) : byId.get(id)) ?? [];
    const there = known.filter((index) => isAtPlaceOf(media[index] as ImportCandidate, songs));
    const [index, ...others] = there.length > 0 || id === "" ? there : known;
    // An id that several have is that of the first, with its copies behind it.
    if (index === undefined || (id === "" && others.length > 0)) {
      // Who takes a medium out of the list can't see that other sheets still have it.
      if (!extras.has(id)) lostSongs.push(...tracks);
      continue;
    }
    const medium = media[index] as ImportCandidate;
    media[index] = {
      ...medium,
      ...(tracks.length > 0 && { tracks: [...(medium.tracks ?? []), ...tracks] }),
      errors: [...new Set([...medium.errors, ...errors])],
    };
  }
  const hasColumn = (field: SongField) =>
    songTables.every((table) => defaultColumnMapping(table)[songColumns[field]] !== undefined);
  for (const [id, indexes] of byId) {
    // Who copies a medium in the list means its songs as well.
    const tracks = indexes.map((index) => media[index]?.tracks).find((songs) => songs !== undefined);
    const extra = extras.get(id);
    for (const index of indexes) {
      const medium = media[index] as ImportCandidate;
      const whole = tracks && !medium.tracks ? { ...medium, tracks } : medium;
      media[index] = extra ? addExtra(whole, extra, details.get(id) ?? [], hasColumn) : whole;
    }
  }
  const named = lostSongs.slice(0, MOST_NAMED).map(({ title }) => `„${title}“`);
  if (lostSongs.length > MOST_NAMED) named.push(`+ ${lostSongs.length - MOST_NAMED}`);
  const warnings = adviceForSongs(media);
  if (isOwn && isPrintListEdited(tables)) warnings.push(PRINT_LIST_UNREAD);
  if (named.length > 0) warnings.push(SONGS_WITHOUT_MEDIUM + named.join(", "));
  return { candidates: separateCopies(media), warnings };
}

const PRINT_LIST_UNREAD =
  "Das erste Blatt ist nur zum Drucken da. Was du dort geändert hast, wird nicht übernommen; die anderen Blätter zählen.";

/** Whether the sheet that opens first says something that no other does. */
function isPrintListEdited([first, ...others]: readonly WorkbookTable[]): boolean {
  // Nothing but what was chosen stands in its first line.
  if (first?.headers.filter((header) => header !== "").length !== 1) return false;
  // It breaks long texts into lines, and joins the title of a book with that of its series.
  const bare = (text: string) => text.replace(/\s/g, "");
  const known = new Set(others.flatMap(({ rows }) => rows.flat().map(bare)));
  const isKnown = (text: string) =>
    known.has(bare(text)) || text.split("·").every((part) => known.has(bare(part)));
  // Then come the columns, and a line above each shelf.
  const lines = first.rows.slice(1).filter((row) => row.filter((text) => text !== "").length > 1);
  return lines.some((row) => row.some((text) => text !== "" && !isKnown(text)));
}

function isAlbumTable(table: WorkbookTable): boolean {
  const { kind, artist, title } = defaultColumnMapping(table);
  return kind !== undefined && artist !== undefined && title !== undefined;
}

function isSongTable(table: WorkbookTable): boolean {
  const { kind, id, trackTitle } = defaultColumnMapping(table);
  return kind === undefined && id !== undefined && trackTitle !== undefined;
}

function readExtras({ rows }: WorkbookTable): Map<string, Record<string, unknown>> {
  const parts = new Map<string, Map<number, string>>();
  for (const [id = "", number = "", text = ""] of rows) {
    const part = Number(number);
    if (id === "" || !isWholeNumber(part, 0, MOST_PARTS)) throw new Error(INVALID_DATA);
    const texts = parts.get(id) ?? new Map<number, string>();
    if (texts.has(part)) throw new Error("Doppelte Zusatzdaten");
    parts.set(id, texts.set(part, text));
  }
  return new Map(
    [...parts].map(([id, texts]) => {
      const ordered = Array.from({ length: texts.size }, (_, part) => texts.get(part));
      if (ordered.includes(undefined)) throw new Error("Unvollständige Zusatzdaten");
      const extra = parseStrictJson(ordered.join(""));
      if (!isPlainRecord(extra) || extra.id !== id) throw new Error(INVALID_DATA);
      return [id, extra];
    }),
  );
}

function addExtra(
  candidate: ImportCandidate,
  extra: Record<string, unknown>,
  details: readonly DetailLine[],
  hasColumn: (field: SongField) => boolean,
): ImportCandidate {
  const given = Object.fromEntries(
    extraFields.filter((field) => Object.hasOwn(extra, field)).map((field) => [field, extra[field]]),
  );
  const album: AlbumFields = { ...candidate.album, ...given };
  const isSame = sameTextIn(candidate);
  if (album.book) album.book = withShownAuthor(album, isSame) as BookDetails;
  if (Object.hasOwn(given, "identifiers")) {
    const shown = candidate.album.identifiers ?? [];
    album.identifiers = withShownBarcodes(given.identifiers, shown, isSame) as ReleaseIdentifier[];
  }
  const added = withDetails(
    { ...candidate, album, present: [...new Set([...candidate.present, ...Object.keys(given)])] },
    extra,
    details,
  );
  const { tracks: known = [] } = extra;
  if (!Array.isArray(known) || !known.every(isValidTrack)) throw new Error(INVALID_TRACKS);
  const contents = editContents(known, details);
  if (!Object.hasOwn(extra, "tracks") && contents.added.length === 0) return added;
  const { tracks, origins } = completeTracks(candidate.tracks ?? known, known, {
    rewritten: contents.edited,
    hasColumn,
  });
  const names = new Set(tracks.map(nameOf));
  const others = contents.added.filter((track) => !names.has(nameOf(track)));
  return { ...added, tracks: [...tracks, ...others], origins: [...origins, ...others.map(() => undefined)] };
}
