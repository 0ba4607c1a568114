/** Takes the media out of the program's own documents: exported selections and backups. */

import { audioKinds, mediaKinds } from "../../../records/kinds";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { validateMediaRecord } from "../../../records/validate";
import { isWholeNumber } from "../../../shared/checks";
import { isPlainRecord, sameValue } from "../../../shared/json";
import { SELECTION_FORMAT } from "../../export/selection-json";
import type { ImportCandidate, ImportSource1010 } from "../candidate";
import { TOO_MANY_TRACKS } from "../join/table-candidates";
import { importLimits } from "../understand/fields";

type JsonObject = Record<string, unknown>;

export function jsonCandidates(document: JsonObject): ImportSource1010 {
  const isSelection = document.format === SELECTION_FORMAT;
  if (isSelection) checkSelection(document);
  else if (document.format === "Klangfach") checkBackup(document);
  else throw new Error("Kein unterstütztes Klangfach-Produktschema");

  const records = readRecords(document, isSelection && document.includesTracks === false);
  if (document.schemaVersion === 3) {
    const kinds = document.scopeKinds as readonly unknown[];
    if (!records.every(({ kind }) => kinds.includes(kind))) {
      throw new Error("Ein Medium liegt außerhalb des Sicherungsumfangs.");
    }
  }
  const chosen = isSelection ? readChosenTracks(document, records) : undefined;
  const hasTracks = !isSelection || document.includesTracks === true;
  const candidates = records.map(({ tracks, ...album }, index): ImportCandidate => {
    const isChosen = (_: MediaTrack, track: number) => chosen?.has(referenceTo(album.id, track)) ?? true;
    return {
      key: `JSON:${index + 1}`,
      album,
      present: Object.keys(album),
      ...(hasTracks && { tracks: tracks.filter(isChosen) }),
      errors: [],
      sourceRows: [index + 1],
      identifiersComplete: true,
    };
  });
  return {
    format: "json",
    isBackup: !isSelection,
    candidates,
    warnings: [
      "Import ergänzt den Bestand. Globale Einstellungen und Discogs-Kataloge aus Sicherungen werden hier nicht ersetzt.",
    ],
  };
}

function checkSelection({ schemaVersion, selection, fullBackup, includesTracks }: JsonObject): void {
  const isKnown = schemaVersion === 2 && selection === true && fullBackup === false;
  if (!isKnown || typeof includesTracks !== "boolean") {
    throw new Error("Nicht unterstütztes Klangfach-Auswahlschema");
  }
}

function checkBackup({ schemaVersion, fullBackup, scopeKinds, preferences }: JsonObject): void {
  if (schemaVersion === 1 || schemaVersion === 2) {
    if (fullBackup === false) throw new Error("Eine Teilsicherung benötigt Sicherungsversion 3.");
    return;
  }
  if (schemaVersion !== 3 || typeof fullBackup !== "boolean" || !Array.isArray(scopeKinds)) {
    throw new Error("Nicht unterstütztes Klangfach-Sicherungsschema");
  }
  const kinds = mediaKinds.filter((kind) => scopeKinds.includes(kind));
  const isFull = kinds.length === mediaKinds.length;
  const isScope = kinds.length > 0 && sameValue(kinds, scopeKinds);
  // Backups of exactly the audio kinds exist under both names.
  const isNamed = isFull === fullBackup || sameValue(kinds, audioKinds);
  if (!isScope || !isNamed || (!fullBackup && preferences !== undefined)) {
    throw new Error("Ungültiger Sicherungsumfang");
  }
}

function readRecords({ albums }: JsonObject, isWithoutTracks: boolean): MediaRecord[] {
  if (!Array.isArray(albums) || albums.length > importLimits.media)
    throw new Error("Ungültiger Datenbestand");
  const ids = new Set<unknown>();
  let tracks = 0;
  return albums.map((entry: unknown) => {
    if (!isPlainRecord(entry)) throw new Error("Ungültiger Eintrag");
    if (isWithoutTracks && Object.hasOwn(entry, "tracks")) throw new Error("Widersprüchliche Liedauswahl");
    const record = isWithoutTracks ? { ...entry, tracks: [] } : entry;
    const [fault] = validateMediaRecord(record);
    if (fault !== undefined) throw new Error(fault);
    if (ids.has(record.id)) throw new Error("Doppelte interne Kennung in der Importdatei");
    ids.add(record.id);
    const valid = record as unknown as MediaRecord;
    tracks += valid.tracks.length;
    if (tracks > importLimits.tracks) throw new Error(TOO_MANY_TRACKS);
    return valid;
  });
}

const referenceTo = (albumId: unknown, trackIndex: unknown) => JSON.stringify([albumId, trackIndex]);

/** References to the chosen tracks; nothing when the document names none, which means all. */
function readChosenTracks(
  { count, rows, rowCount, includesTracks }: JsonObject,
  records: readonly MediaRecord[],
): ReadonlySet<string> | undefined {
  if (count !== undefined && count !== records.length) throw new Error("JSON-Auswahlanzahl stimmt nicht");
  if (rows === undefined) return undefined;
  const isList = Array.isArray(rows) && rows.length <= importLimits.tracks && rowCount === rows.length;
  if (!includesTracks || !isList) throw new Error("Ungültige JSON-Auswahlzeilen");

  const tracksOf = new Map<unknown, readonly MediaTrack[]>(records.map(({ id, tracks }) => [id, tracks]));
  const chosen = new Set<string>();
  for (const row of rows) {
    const { albumId, trackIndex, trackId } = isPlainRecord(row) ? row : ({} as JsonObject);
    const tracks = tracksOf.get(albumId);
    const track = isWholeNumber(trackIndex, 0) ? tracks?.[trackIndex] : undefined;
    const isKnown = tracks && (trackIndex === null || track);
    if (!isKnown || (trackId !== undefined && trackId !== track?.id)) {
      throw new Error("Ungültige JSON-Titelreferenz");
    }
    const reference = referenceTo(albumId, trackIndex);
    if (chosen.has(reference)) throw new Error("Doppelte JSON-Titelreferenz");
    chosen.add(reference);
  }
  return chosen;
}
