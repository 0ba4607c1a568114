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
import { padLocation, releaseLists } from "../export/cells";
import { DATA_HEADERS } from "../export/columns";
import type { WorkbookTable } from "../sheets/workbook-table";
import type { AlbumFields, ImportCandidate } from "./candidate";
import { withShownAuthor, withShownBarcodes } from "./edited-cells";
import { defaultColumnMapping, importLimits } from "./fields";
import { INVALID_TRACKS } from "./line-track";
import { plainText, sameTextIn } from "./retyped-cells";
import { parseStrictJson } from "./strict-json";
import { tableCandidates } from "./table-candidates";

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

export function workbookCandidates(tables: readonly WorkbookTable[]): ImportCandidate[] {
  const read = (table: WorkbookTable) =>
    tableCandidates(table, defaultColumnMapping(table), table.name, false);
  const albums = tables.filter(isAlbumTable).flatMap(read);
  if (albums.length > importLimits.media) throw new Error("Import hat zu viele Tonträger");

  const byId = Map.groupBy(albums.keys(), (index) => albums[index]?.album.id ?? "");
  byId.delete("");
  /** Changes the medium of an id, and whatever copies of its line somebody made for further copies of it. */
  function change(id: string, message: string, next: (candidate: ImportCandidate) => ImportCandidate): void {
    const indexes = byId.get(id);
    if (!indexes) throw new Error(message);
    for (const index of indexes) albums[index] = next(albums[index] as ImportCandidate);
  }

  const data = tables.find(({ headers }) => sameValue(headers, DATA_HEADERS));
  const extras = data ? readExtras(data) : new Map<string, Record<string, unknown>>();
  /** Who takes a medium out of the list can't see that the data sheet still has it. */
  const isRemoved = (id: string) => extras.has(id) && !byId.has(id);

  // Who adds a song sees where its medium stands, and may leave out the id.
  const placeOf = ({ shelf = "", position = "" }: AlbumFields) =>
    `${padLocation(shelf)}\0${padLocation(position)}`;
  const byPlace = Map.groupBy(albums, ({ album }) => placeOf(album));
  const idAt = (album: AlbumFields) => {
    const [only, ...others] = byPlace.get(placeOf(album)) ?? [];
    return others.length === 0 ? only?.album.id : undefined;
  };
  for (const { album, tracks = [], errors } of tables.filter(isSongTable).flatMap(read)) {
    const id = album.id ?? idAt(album) ?? "";
    if (isRemoved(id)) continue;
    change(id, "Liedliste verweist auf keine eindeutige interne Tonträgerkennung", (candidate) => ({
      ...candidate,
      ...(tracks.length > 0 && { tracks: [...(candidate.tracks ?? []), ...tracks] }),
      errors: [...new Set([...candidate.errors, ...errors])],
    }));
  }
  for (const [id, extra] of extras) {
    if (isRemoved(id)) continue;
    change(id, "Zusatzdaten sind nicht eindeutig zugeordnet", (candidate) => addExtra(candidate, extra));
  }
  return albums;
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

function addExtra(candidate: ImportCandidate, extra: Record<string, unknown>): ImportCandidate {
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
  const added: ImportCandidate = {
    ...candidate,
    album,
    present: [...new Set([...candidate.present, ...Object.keys(given)])],
  };
  if (!Object.hasOwn(extra, "tracks")) return added;
  const { tracks } = extra;
  if (!Array.isArray(tracks) || !tracks.every(isValidTrack)) throw new Error(INVALID_TRACKS);
  return { ...added, tracks: candidate.tracks ? complete(candidate.tracks, tracks) : tracks };
}

/** The tracks of the list with what only the data sheet knows of them. Where several are alike, both have one order. */
function complete(tracks: readonly MediaTrack[], known: readonly MediaTrack[]): MediaTrack[] {
  const nameOf = ({ position, title }: MediaTrack) => plainText(`${position}\0${title}`);
  const byId = new Map(known.flatMap((track) => (track.id ? [[track.id, track] as const] : [])));
  const byName = Map.groupBy(known, nameOf);
  return tracks.map((track) => {
    const match = track.id ? byId.get(track.id) : byName.get(nameOf(track))?.shift();
    if (!match) return track;
    const edited = Object.entries(track).filter(
      ([field, text]) =>
        text !== "" && plainText(String(match[field as keyof MediaTrack] ?? "")) !== plainText(text),
    );
    return { ...match, ...Object.fromEntries(edited) };
  });
}
