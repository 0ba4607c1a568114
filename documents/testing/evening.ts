/**
 * An evening with an exported table while the collection goes on: what somebody does in the table does the same to what the
 * collection must be afterwards. Then the same file comes in again.
 */
import fc from "fast-check";
import type { MediaRecord, MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import { sameValue } from "../../shared/json";
import { AMBIGUOUS_SONG, CLEARED } from "../import/candidate";
import {
  type ImportDecision,
  type ImportPlanRow,
  type PlannedSource,
  planImport,
} from "../import/decide/plan";
import { workbookCandidates } from "../import/join/workbook-candidates";
import { readImportFile } from "../import/read-file";
import { editSheets, editText, type Line } from "./edited-tables";

const TITLES = ["Intro", "0815", "1-2", "Intro", "Ende"];
const TIMES = ["3:07", "", "0:00", "1:02:03", "3:07"];

interface Medium {
  exported: MediaRecord;
  /** As the collection must have it afterwards. */
  record: MediaRecord;
  /** In the list of media. A text table has one for each song. */
  lines: Line[];
  songs: Map<Line, MediaTrack>;
  isEdited: boolean;
  isNoteEmptied: boolean;
  isCopied: boolean;
}

interface Doing {
  medium: Medium;
  /** One of its songs, if it has any. */
  line: Line | undefined;
  song: MediaTrack | undefined;
  /** Sheets of a workbook. A text table has all in the same lines. */
  tables: { media: Line[]; songs: Line[] };
  /** Makes new texts unlike all others. */
  count: number;
  /** Records that somebody has made of the lines of others. */
  copies: MediaRecord[];
}

function writeSong({ medium, line, song }: Doing, column: string, field: keyof MediaTrack, text: string) {
  if (!(line && song)) return;
  line[column] = text;
  Object.assign(song, { [field]: text });
  medium.isEdited = true;
}

function writeMedium({ medium }: Doing, column: string, field: "title" | "notes", text: string) {
  for (const line of medium.lines) line[column] = text;
  medium.record[field] = text;
  medium.isEdited = true;
}

function addSong({ medium, tables, line }: Doing, cells: Line, song: MediaTrack) {
  tables.songs.splice(tables.songs.indexOf(line as Line) + 1, 0, cells);
  medium.record.tracks.push(song);
  medium.isEdited = true;
}

const deeds = {
  "title of a song": (doing) => writeSong(doing, "Liedtitel", "title", `Neu ${doing.count}`),
  "number of a song": (doing) => writeSong(doing, "Liednummer", "position", `B${doing.count}`),
  "time of a song": (doing) => writeSong(doing, "Laufzeit", "duration", "4:05"),
  "all numbers"(doing) {
    for (const [index, [line, song]] of [...doing.medium.songs].entries())
      writeSong({ ...doing, line, song }, "Liednummer", "position", `C${doing.count}${index}`);
  },
  title: (doing) => writeMedium(doing, "Albumtitel", "title", `Name ${doing.count}`),
  note(doing) {
    writeMedium(doing, "Notizen", "notes", `Notiz ${doing.count}`);
    doing.medium.isNoteEmptied = false;
  },
  "emptied note"({ medium }) {
    if (!medium.exported.notes || medium.isEdited) return;
    for (const line of medium.lines) line.Notizen = "";
    medium.isNoteEmptied = true;
  },
  "new song"(doing) {
    if (!doing.line) return;
    const { Kennung = "", "Fach-Nr.": shelf = "", "Medien-Nr.": place = "" } = doing.line;
    const song = { title: `Dazu ${doing.count}`, position: `D${doing.count}`, duration: "" };
    const cells = { Kennung, "Fach-Nr.": shelf, "Medien-Nr.": place };
    addSong(doing, { ...cells, Liedtitel: song.title, Liednummer: song.position }, song);
  },
  "copied medium"({ medium, tables, count, copies }) {
    if (medium.isEdited || medium.isNoteEmptied) return;
    const position = `${90 + count}`;
    for (const lines of new Set([tables.media, tables.songs])) {
      const own = lines.filter((line) => medium.lines.includes(line) || medium.songs.has(line));
      lines.push(...own.map((line) => ({ ...line, "Medien-Nr.": position })));
    }
    const songs = new Set(medium.songs.values());
    const tracks = medium.exported.tracks.filter((_, place) =>
      songs.has(medium.record.tracks[place] as MediaTrack),
    );
    copies.push({ ...medium.exported, id: "", position, tracks });
    medium.isCopied = true;
  },
  sort({ tables, count }) {
    const column = ["Albumtitel", "Liedtitel", "Laufzeit"][count % 3] ?? "";
    for (const lines of new Set([tables.media, tables.songs]))
      lines.sort((one, other) => ((one[column] ?? "") < (other[column] ?? "") ? -1 : 1));
  },
  /** The collection keeps what isn't in the table any more. */
  "deleted song"({ medium, tables, line }) {
    if (!line || medium.isEdited || medium.isCopied || medium.songs.size < 2) return;
    tables.songs.splice(tables.songs.indexOf(line), 1);
    medium.lines = medium.lines.filter((other) => other !== line);
    medium.songs.delete(line);
  },
  "deleted medium"({ medium, tables }) {
    // Who copies a medium and deletes it has moved it.
    if (medium.isEdited || medium.isCopied) return;
    for (const lines of new Set([tables.media, tables.songs])) {
      const others = lines.filter((line) => !(medium.lines.includes(line) || medium.songs.has(line)));
      lines.splice(0, lines.length, ...others);
    }
    medium.lines = [];
    medium.songs.clear();
    medium.isNoteEmptied = false;
  },
} satisfies Record<string, (doing: Doing) => void>;

/** What the program changes, of which the table knows nothing. */
const changes = {
  note: (record, count) => void Object.assign(record, { notes: `Im Programm ${count}` }),
  cover: (record) => void Object.assign(record, { cover: "data:image/png;base64,BBBB" }),
  "new song": ({ tracks }, count) =>
    void tracks.push({ title: `Später ${count}`, position: `S${count}`, duration: "1:11" }),
} satisfies Record<string, (record: MediaRecord, count: number) => void>;

const changesOf = () =>
  fc.array(fc.record({ what: fc.constantFrom(...keysOf(changes)), album: fc.nat(2) }), { maxLength: 2 });

export const evenings = fc.record({
  albums: fc.array(fc.record({ songs: fc.nat(5), hasIds: fc.boolean() }), { minLength: 3, maxLength: 3 }),
  steps: fc.array(fc.record({ what: fc.constantFrom(...keysOf(deeds)), album: fc.nat(2), song: fc.nat(4) }), {
    maxLength: 5,
  }),
  meanwhile: changesOf(),
  later: changesOf(),
  isText: fc.boolean(),
  isRetyped: fc.boolean(),
});
type Given = typeof evenings extends fc.Arbitrary<infer One> ? One : never;

function keysOf<Key extends string>(all: Readonly<Record<Key, unknown>>): Key[] {
  return Object.keys(all) as Key[];
}

function makeItems(albums: Given["albums"]): MediaRecord[] {
  return albums.map(({ songs, hasIds }, index) =>
    medium(`m${index}`, {
      kind: index === 1 ? "MC" : "CD",
      title: `Album ${index}`,
      notes: index === 0 ? "Alt" : "",
      position: `${index + 1}`,
      tracks: TITLES.slice(0, songs).map((title, place) => ({
        title,
        position: `${place + 1}`,
        duration: TIMES[place] ?? "",
        // No table shows it: it stays with its song.
        source_id: `q${place}`,
        ...(hasIds && { id: `s${index}${place}` }),
      })),
    }),
  );
}

/** What is wrong after the evening: nothing. */
export async function spend({
  albums,
  steps,
  meanwhile,
  later,
  isText,
  isRetyped,
}: Given): Promise<string[]> {
  const items = makeItems(albums);
  const now = structuredClone(items);
  for (const [count, { what, album }] of meanwhile.entries()) changes[what](now[album] as MediaRecord, count);
  const media = items.map((exported, index): Medium => {
    const record = structuredClone(now[index] as MediaRecord);
    const untouched = { isEdited: false, isNoteEmptied: false, isCopied: false };
    return { exported, record, lines: [], songs: new Map(), ...untouched };
  });
  const copies: MediaRecord[] = [];
  const edit = (tables: Doing["tables"]) => {
    for (const one of media) {
      const isOwn = ({ Kennung }: Line) => Kennung === one.exported.id;
      one.lines = tables.media.filter(isOwn);
      for (const [place, line] of tables.songs.filter(isOwn).entries())
        if (place < one.exported.tracks.length) one.songs.set(line, one.record.tracks[place] as MediaTrack);
    }
    for (const [count, { what, album, song: place }] of steps.entries()) {
      const one = media[album] as Medium;
      if (one.lines.length === 0) continue;
      const [line, song] = [...one.songs][place % one.songs.size] ?? [];
      deeds[what]({ medium: one, line, song, tables, count, copies });
    }
  };
  const source = isText ? await editTextTable(items, edit, isRetyped) : await editLists(items, edit);

  const editedOf = (id: string | undefined) =>
    media.find(({ record, isEdited }) => isEdited && record.id === id)?.record;
  const first = takeOver(now, source, ({ targetId, candidate }) => {
    if (copies.some(({ position }) => position === candidate.album.position)) return { action: "add" };
    const record = editedOf(targetId);
    // Who sees two texts on the card knows which one counts.
    return record
      ? { action: "update", album: { title: record.title, notes: record.notes } }
      : { action: "skip" };
  });
  const faults: string[] = [];
  const expected = media.map(({ record }, index) =>
    first.unclear.has(record.id) ? (now[index] as MediaRecord) : record,
  );
  compare("first", first.items, [...expected, ...copies]);
  for (const [index, { exported, record, isEdited, isNoteEmptied }] of media.entries()) {
    const { issues = [], resolved = true } = first.rows.find(({ targetId }) => targetId === record.id) ?? {};
    if (isNoteEmptied && !issues.includes(`${CLEARED}notes`)) faults.push("says nothing of the emptied note");
    const isUntouched = !isEdited && !isNoteEmptied && sameValue(now[index], exported);
    if (isUntouched && !resolved) faults.push(`asks for nothing: ${issues.join(" + ")}`);
  }

  // Some evenings later nothing of it is news.
  const then = structuredClone([...first.items]);
  for (const [count, { what, album }] of later.entries()) {
    const record = then[album] as MediaRecord;
    if (what !== "note" || !editedOf(record.id)) changes[what](record, 10 + count);
  }
  const again = takeOver(then, source, ({ targetId }) => ({
    action: !isText && editedOf(targetId) ? "update" : "skip",
  }));
  compare("again", again.items, then);
  return faults;

  function compare(name: string, found: readonly MediaRecord[], right: readonly MediaRecord[]) {
    const [is, must] = [found, right].map((records) => records.map(contentOf).toSorted().join("\n"));
    if (is !== must) faults.push(`${name}:\n${is}\ninstead of\n${must}`);
  }
}

const contentOf = ({ id, position, title, notes, cover, tracks }: MediaRecord) => {
  const songs = tracks.map((track) => JSON.stringify(Object.entries(track).toSorted())).toSorted();
  return JSON.stringify([/^m\d$/.test(id) ? id : "", position, title, notes, cover, songs]);
};

async function editTextTable(
  items: readonly MediaRecord[],
  edit: (tables: Doing["tables"]) => void,
  isRetyped: boolean,
): Promise<PlannedSource> {
  const text = await editText(items, true, (lines) => {
    edit({ media: lines, songs: lines });
    if (isRetyped) retype(lines);
  });
  return readImportFile({ name: "a.csv", text });
}

async function editLists(items: readonly MediaRecord[], edit: (tables: Doing["tables"]) => void) {
  let media: Line[] = [];
  const sheets = await editSheets(items, {
    Tonträger(lines) {
      media = lines;
    },
    Titel: (songs) => edit({ media, songs }),
  });
  return workbookCandidates(sheets);
}

/** What spreadsheet programs make of the cells that they take for numbers and times. */
function retype(lines: Line[]): void {
  for (const line of lines) {
    for (const [key, cell] of Object.entries(line)) {
      line[key] = cell
        .replace(/^0+(?=\d+$)/, "")
        .replace(/^(\d):(\d\d)$/, "0$1:$2:00")
        .replace(/^(\d):(\d\d:\d\d)$/, "0$1:$2")
        .replace(/^1-2$/, "01. Feb")
        .replace(/^(?:true|false)$/, (word) => (word === "true" ? "WAHR" : "FALSCH"));
    }
  }
}

/** The collection after somebody has answered what the cards ask. What the file can't know stays out. */
function takeOver(
  before: readonly MediaRecord[],
  source: PlannedSource,
  decide: (row: ImportPlanRow) => ImportDecision,
) {
  const { rows } = planImport(before, source);
  const open = rows.filter(({ resolved }) => !resolved);
  const unclear = new Set(
    open.flatMap(({ issues, targetId }) => (issues.includes(AMBIGUOUS_SONG) ? (targetId ?? "") : [])),
  );
  const answers = open.map((row): [string, ImportDecision] => [
    row.candidate.key,
    unclear.has(row.targetId ?? "") ? { action: "skip" } : decide(row),
  ]);
  const plan = planImport(before, source, new Map(answers));
  if (plan.unresolved > 0) throw new Error(plan.rows.flatMap(({ issues }) => issues).join("\n"));
  return { items: plan.items, rows, unclear };
}
