/**
 * Reads many sync files of one collection. They differ in few records, so a record that was seen before is recognised
 * by its text: it is neither parsed nor checked again, and is the same object in every snapshot.
 */
import { endOfValue } from "./json-text";
import { checkFileSize, readSyncFile, sha256OfText, syncFileParts } from "./sync-file";
import {
  type KlangfachSync,
  MOST_SYNC_RECORDS,
  recordFault,
  recordText,
  type SyncRecord,
  snapshotOf,
} from "./sync-snapshot";

/** Does what `readSyncFile` does. */
type SyncReader = (text: string, scope: string) => Promise<KlangfachSync>;

const RECORDS = `{"format":"KlangfachSync","product":"KF","records":{`;
const END = `},"schemaVersion":1}}`;

export function createSyncReader(): SyncReader {
  const seen = new Map<string, SyncRecord[]>();

  /** The object that stands for all records with this text. */
  function share(id: string, record: SyncRecord): SyncRecord {
    const versions = seen.get(id) ?? [];
    const same = versions.find((version) => recordText(version) === recordText(record));
    if (!same) seen.set(id, [...versions, record]);
    return same ?? record;
  }

  /** Nothing when the text isn't exactly what `buildSyncFile` writes. */
  async function readOwnForm(text: string, scope: string): Promise<KlangfachSync | undefined> {
    checkFileSize(text);
    const [before, after] = syncFileParts(scope);
    const checksum = `${before}"sha256":"`;
    const start = checksum.length + 64;
    const head = `",${after}${RECORDS}`;
    if (!text.startsWith(checksum) || !text.startsWith(head, start) || !text.endsWith(END)) return undefined;
    // The browser works it out beside this thread, which reads the records meanwhile.
    const digest = sha256OfText([before, text.slice(start + '",'.length)]);
    const records = readRecords(text, start + head.length, text.length - END.length);
    const isSound = (await digest) === text.slice(checksum.length, start);
    return records && isSound ? snapshotOf(Object.fromEntries(records)) : undefined;
  }

  function readRecords(text: string, start: number, end: number): [string, SyncRecord][] | undefined {
    const records: [string, SyncRecord][] = [];
    let previous: string | undefined;
    for (let place = start; place < end; place += 1) {
      const nameEnd = endOfValue(text, place, end);
      if (text[place] !== '"' || text[nameEnd] !== ":") return undefined;
      const name = text.slice(place, nameEnd);
      const id: string = JSON.parse(name);
      if ((previous !== undefined && id <= previous) || JSON.stringify(id) !== name) return undefined;
      previous = id;
      place = nameEnd + 1;
      const known = seen.get(id)?.find((version) => text.startsWith(recordText(version), place));
      const valueEnd = known ? place + recordText(known).length : endOfValue(text, place, end);
      const record = known ?? readRecord(id, text.slice(place, valueEnd));
      if (!record || (valueEnd < end && text[valueEnd] !== ",")) return undefined;
      records.push([id, known ?? share(id, record)]);
      place = valueEnd;
    }
    return records.length > MOST_SYNC_RECORDS ? undefined : records;
  }

  return async (text, scope) => {
    // The slower way names the fault, if there is one.
    const snapshot = await readOwnForm(text, scope).catch(() => undefined);
    if (snapshot) return snapshot;
    const { records } = await readSyncFile(text, scope);
    return snapshotOf(
      Object.fromEntries(Object.entries(records).map(([id, record]) => [id, share(id, record)])),
    );
  };
}

function readRecord(id: string, text: string): SyncRecord | undefined {
  const value: unknown = JSON.parse(text);
  return recordFault(id, value) === "" && recordText(value as SyncRecord) === text
    ? (value as SyncRecord)
    : undefined;
}
