/** An evening with an exported table: what somebody does to it, and what the collection must be afterwards. */
import fc from "fast-check";
import type { MediaRecord, MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import type { ImportSource1010 } from "../import/candidate";
import { type ImportDecision, type ImportPlanRow, planImport } from "../import/decide/plan";
import { editCsv, type Line } from "./edited-tables";

const TITLES = ["Intro", "0815", "1-2", "Intro", "Ende"];
const NUMBERS = [(index: number) => `${index + 1}`, (index: number) => `A${index + 1}`, () => ""];
const TIMES = ["3:07", "", "0:00", "1:02:03"];

/** All that the program knows of a song. */
const STORED = "KF-track-json";

const albums = fc.array(
  fc.record({ songs: fc.array(fc.nat(3), { maxLength: 5 }), numbers: fc.nat(2), hasIds: fc.boolean() }),
  { minLength: 1, maxLength: 3 },
);

/** Does the same to the table and to what is expected of it. */
interface Doing extends Evening {
  /** Of a medium and one of its lines; there is no song in the line of a medium without any. */
  record: MediaRecord;
  own: Line[];
  line: Line;
  song: MediaTrack | undefined;
  /** Makes new texts unlike all others. */
  count: number;
  choice: number;
}

const deeds = {
  title({ line, song, count, copied }) {
    if (song && !copied.has(line[STORED])) line.Liedtitel = song.title = `Neu ${count}`;
  },
  number({ line, song, count, copied }) {
    if (song && !copied.has(line[STORED])) line.Liednummer = song.position = `B${count}`;
  },
  time({ line, song }) {
    if (song) line.Laufzeit = song.duration = "4:05";
  },
  "all numbers"({ own, songs, copied }) {
    if (own.some((line) => copied.has(line[STORED]))) return;
    for (const [index, line] of own.entries()) {
      const song = songs.get(line);
      if (song) line.Liednummer = song.position = `C${index}`;
    }
  },
  note({ own, record, count }) {
    for (const line of own) line.Notizen = `Notiz ${count}`;
    record.notes = `Notiz ${count}`;
  },
  name({ own, record, line, count }) {
    const former = record.title;
    if (former.startsWith("Name")) return;
    record.title = `Name ${count}`;
    // One of two lines could as well be the old one.
    const titled = own.filter(({ Albumtitel }) => Albumtitel);
    const isOne = titled.length > 2 && titled.includes(line);
    for (const one of titled) one.Albumtitel = isOne && one !== line ? former : record.title;
  },
  "new song"(doing) {
    const { line, song, record, count, isTitled } = doing;
    if (!song) return;
    const added = { title: `Dazu ${count}`, position: `D${count}`, duration: "" };
    const cells: Line = { Liedtitel: added.title, Liednummer: added.position };
    const columns = ["Kennung", "Fach-Nr.", "Medien-Nr.", ...(isTitled ? ["Albumtitel"] : [])];
    for (const column of columns) cells[column] = line[column] ?? "";
    write(doing, cells, record, added, doing.lines.indexOf(line));
  },
  "copied song"(doing) {
    const { line, song, record, count, copied } = doing;
    // Of two edited lines nobody can tell which is the copy.
    if (!song || line[STORED] !== JSON.stringify(song)) return;
    copied.add(line[STORED]);
    const { id, ...copy } = { ...song, title: `Noch ${count}` };
    write(doing, { ...line, Liedtitel: copy.title }, record, copy, doing.lines.indexOf(line) + 1);
  },
  copy(doing) {
    const position = `${90 + doing.count}`;
    copyMedium(doing, { "Medien-Nr.": position, Nummer: position }, doing.lines.length);
  },
  "renamed copy"(doing) {
    const place = doing.choice % 2 === 0 ? doing.lines.length : 0;
    if (doing.record.id !== "") copyMedium(doing, { Albumtitel: `Kopie ${doing.count}` }, place);
  },
  sort({ lines, choice }) {
    const column = ["Albumtitel", "Liedtitel", "Laufzeit", "Medien-Nr."][choice % 4] ?? "";
    lines.sort((one, other) => ((one[column] ?? "") < (other[column] ?? "") ? -1 : 1));
  },
  "empty line": ({ lines, choice }) => void lines.splice(choice, 0, {}),
} satisfies Record<string, (doing: Doing) => void>;

const steps = fc.array(
  fc.record({
    what: fc.constantFrom(...(Object.keys(deeds) as (keyof typeof deeds)[])),
    album: fc.nat(2),
    song: fc.nat(4),
  }),
  { maxLength: 5 },
);

const form = fc.record({
  isRetyped: fc.boolean(),
  /** Whoever deletes what the table describes gets it back from there. */
  isGone: fc.boolean(),
  separator: fc.constantFrom(";", ",", "\t"),
  lineEnd: fc.constantFrom("\n", "\r\n"),
});

export const evenings = fc.record({ albums, steps, form });
type Given = typeof evenings extends fc.Arbitrary<infer One> ? One : never;

interface Evening {
  lines: Line[];
  expected: MediaRecord[];
  /** Whose lines they are, and which song each means. */
  owners: Map<Line, MediaRecord>;
  songs: Map<Line, MediaTrack>;
  /** What the program wrote of the songs whose lines were copied. */
  copied: Set<string | undefined>;
  /** A title tells which of two media at one place is meant. */
  isTitled: boolean;
}

/** Nobody touches these. */
const others = [6, 7, 8].map((place) =>
  medium(`r${place}`, {
    title: `Album ${place}`,
    position: `${place}`,
    tracks: TITLES.slice(0, place - 5).map((title, index) => ({ title, position: `${index}`, duration: "" })),
  }),
);

/** What the collection has afterwards, and what it should have. */
export async function spend({ albums, steps, form }: Given) {
  const { isGone, isRetyped } = form;
  const touched = albums.map(({ songs, numbers, hasIds }, index) =>
    medium(`m${index}`, {
      title: `Album ${index}`,
      position: `${index + 1}`,
      ...(index === 1 && { cover: "data:image/png;base64,AAAA" }),
      tracks: songs.map((time, place) => ({
        title: TITLES[place] ?? "",
        position: NUMBERS[numbers]?.(place) ?? "",
        duration: TIMES[time] ?? "",
        ...(hasIds && { id: `s${index}${place}` }),
      })),
    }),
  );
  const items = [...touched, ...others];
  const expected = structuredClone(touched);
  const change = (lines: Line[]) => {
    const evening = begin(lines, expected);
    // Two new titles don't tell which of them is that of a copy, nor do as many lines of both.
    const has = (deed: keyof typeof deeds) => steps.some(({ what }) => what === deed);
    const isOpen = ({ what }: (typeof steps)[number]) =>
      (what === "renamed copy" && has("name")) || (what === "copied song" && has("name"));
    const clear = steps.filter((step) => !isOpen(step));
    evening.isTitled = clear.some(({ what }) => what === "renamed copy");
    for (const [count, step] of clear.entries()) act(evening, step, count);
    if (isRetyped) for (const line of lines) for (const key in line) line[key] = asSaved(line[key] ?? "");
  };
  const source = await editCsv(items, true, change, form);
  // Where a medium is gone, nobody can tell it from its copy.
  const isAlike = isGone && steps.some(({ what }) => what === "renamed copy");
  const contentOf = ({ id, position, title, notes, cover, tracks }: MediaRecord) => ({
    id: !isAlike && items.some((record) => record.id === id) ? id : "",
    position: isAlike ? "" : position.replace(/^frei.*/, ""),
    title,
    notes,
    cover,
    tracks: tracks.map((track) => JSON.stringify(Object.entries(track).toSorted())).toSorted(),
  });
  const contents = (records: readonly MediaRecord[]) =>
    records.map((record) => JSON.stringify(contentOf(record), undefined, 1)).toSorted();
  const after = decideAll(isGone ? [] : items, items, source);
  return { after: contents(after), expected: contents([...expected, ...others]) };
}

function begin(lines: Line[], expected: MediaRecord[]): Evening {
  const owners = new Map<Line, MediaRecord>();
  const songs = new Map<Line, MediaTrack>();
  for (const record of expected) {
    const own = lines.filter(({ Kennung }) => Kennung === record.id);
    for (const [index, line] of own.entries()) {
      owners.set(line, record);
      const song = record.tracks[index];
      if (song) songs.set(line, song);
    }
  }
  return { lines, expected, owners, songs, copied: new Set(), isTitled: false };
}

function act(evening: Evening, step: Given["steps"][number], count: number): void {
  const { lines, expected, owners, songs } = evening;
  const record = expected[step.album % expected.length] as MediaRecord;
  const own = lines.filter((line) => owners.get(line) === record);
  const line = own[step.song % own.length] as Line;
  deeds[step.what]({ ...evening, record, own, line, song: songs.get(line), count, choice: step.song });
}

function write(
  evening: Evening,
  line: Line,
  record: MediaRecord,
  song: MediaTrack | undefined,
  place: number,
) {
  evening.lines.splice(place, 0, line);
  evening.owners.set(line, record);
  if (!song) return;
  evening.songs.set(line, song);
  record.tracks.push(song);
}

function copyMedium(doing: Doing, cells: Line, place: number): void {
  const { record, own, songs, expected } = doing;
  const { Albumtitel: title = record.title, "Medien-Nr.": position = "" } = cells;
  const copy = { ...record, id: "", title, position, tracks: [] };
  expected.push(copy);
  for (const [index, line] of own.entries()) {
    const song = songs.get(line);
    write(doing, { ...line, ...cells }, copy, song && { ...song }, place + index);
  }
}

/** What spreadsheet programs make of the cells that they take for numbers and times. */
const asSaved = (cell: string) =>
  cell
    .replace(/^0+(?=\d+$)/, "")
    .replace(/^(\d):(\d\d)$/, "0$1:$2:00")
    .replace(/^(\d):(\d\d:\d\d)$/, "0$1:$2")
    .replace(/^1-2$/, "01. Feb")
    .replace(/^(?:true|false)$/, (word) => (word === "true" ? "WAHR" : "FALSCH"));

/** The collection after somebody has taken everything over, and answered what the cards ask. */
function decideAll(before: readonly MediaRecord[], items: readonly MediaRecord[], source: ImportSource1010) {
  const decide = ({ candidate, targetId, doubts, issues }: ImportPlanRow, place: number): ImportDecision => {
    const known = items.find(({ id }) => id === candidate.album.id);
    const isOld = (field: string, value: unknown) => known?.[field as keyof MediaRecord] === value;
    const answers = doubts.map(({ field, values }) => [field, values.find((value) => !isOld(field, value))]);
    const isOccupied = issues.some((issue) => issue.includes("bereits belegt"));
    const album = { ...Object.fromEntries(answers), ...(isOccupied && { position: `frei ${place}` }) };
    return { action: targetId ? "update" : "add", album };
  };
  const decisions = new Map<string, ImportDecision>();
  // What is added first may take the place of another.
  for (let round = 0; round < 3; round += 1) {
    const { rows, unresolved, items: after } = planImport(before, source, new Map(decisions));
    if (unresolved === 0) return after;
    for (const [place, row] of rows.entries()) {
      if (!row.resolved) decisions.set(row.candidate.key, decide(row, place));
    }
  }
  const { rows } = planImport(before, source, decisions);
  throw new Error(rows.flatMap(({ issues, resolved }) => (resolved ? [] : issues)).join("\n"));
}
