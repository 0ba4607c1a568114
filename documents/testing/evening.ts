/**
 * An evening with an exported table while the collection goes on: what somebody does to it, what the program changes in the
 * meantime, and what the collection must be afterwards. Then the same file comes in again.
 */
import fc from "fast-check";
import type { MediaRecord, MediaTrack } from "../../records/record";
import { medium } from "../../records/testing/media";
import { sameValue } from "../../shared/json";
import { CLEARED, CONTRARY_LINES, DIFFERS, REPEATED_SONG } from "../import/candidate";
import { CUT_OFF } from "../import/decide/candidate-outcome";
import {
  type ImportDecision,
  type ImportPlanRow,
  type PlannedSource,
  planImport,
} from "../import/decide/plan";
import { workbookCandidates } from "../import/join/workbook-candidates";
import { readImportFile } from "../import/read-file";
import type { WorkbookTable } from "../sheets/workbook-table";
import { editSheets, editText, type Line } from "./edited-tables";

const TITLES = ["Intro", "0815", "1-2", "Intro", "Ende"];
const NUMBERS = [(index: number) => `${index + 1}`, (index: number) => `A${index + 1}`, () => ""];
const TIMES = ["3:07", "", "0:00", "1:02:03"];

const albums = fc.array(
  fc.record({ songs: fc.array(fc.nat(3), { maxLength: 5 }), numbers: fc.nat(2), hasIds: fc.boolean() }),
  { minLength: 1, maxLength: 3 },
);

/** What the table says, and what is true of the same thing in the collection. */
interface Both<Thing> {
  file: Thing;
  truth: Thing;
  /** The fields that somebody has changed in the table. */
  edited: Set<string>;
}

type Song = Both<MediaTrack>;
interface Medium extends Both<MediaRecord> {
  exported: MediaRecord;
  songs: Song[];
  /** Columns that somebody has emptied, of which an import takes nothing away. */
  emptied: Set<string>;
  /** Its lines are gone, and the collection keeps it. */
  isDeleted?: boolean;
  /** Somebody has copied its lines. */
  isNew: boolean;
  copyOf?: Medium;
  /** Its songs are those of this medium, from which it was copied in the list of all media alone. */
  like?: Medium;
}

/** Sheets of a workbook. A text table has all in the same lines. */
interface Tables {
  media: Line[];
  songs: Line[];
}

interface Evening {
  tables: Tables;
  media: Medium[];
  owners: Map<Line, Medium>;
  songOf: Map<Line, Song>;
  /** Songs whose lines were copied. */
  copied: Set<Song>;
  /** A title tells which of two media at one place is meant. */
  isTitled: boolean;
  isText: boolean;
}

/** Does the same to the table and to what is expected of it. */
interface Doing extends Evening {
  medium: Medium;
  /** Its lines in the list of media, and in that of songs. */
  own: Line[];
  songLines: Line[];
  /** One of the latter, if there is any. */
  line: Line | undefined;
  song: Song | undefined;
  /** Makes new texts unlike all others. */
  count: number;
  choice: number;
}

function write<Thing extends object>(thing: Both<Thing>, change: Partial<Thing>): void {
  Object.assign(thing.file, change);
  Object.assign(thing.truth, change);
  for (const field of Object.keys(change)) thing.edited.add(field);
}

/** A song comes back that the collection has lost since, as the table has it. */
function writeSong({ truth: { tracks } }: Medium, song: Song, change: Partial<MediaTrack>): void {
  write(song, change);
  if (!tracks.includes(song.truth)) tracks.push(Object.assign(song.truth, song.file));
}

const deeds = {
  title({ medium, line, song, count, copied, isText }) {
    if (!(line && song) || copied.has(song) || (isText && hasTwin(medium, song))) return;
    line.Liedtitel = `Neu ${count}`;
    writeSong(medium, song, { title: line.Liedtitel });
  },
  number({ medium, line, song, count, copied }) {
    if (!(line && song) || copied.has(song)) return;
    line.Liednummer = `B${count}`;
    writeSong(medium, song, { position: line.Liednummer });
  },
  time({ medium, line, song }) {
    if (!(line && song) || medium.emptied.has("duration")) return;
    line.Laufzeit = "4:05";
    writeSong(medium, song, { duration: "4:05" });
  },
  "all numbers"({ medium, songLines, songOf, copied }) {
    const songs = songLines.flatMap((line) => songOf.get(line) ?? []);
    if (songs.some((song) => copied.has(song))) return;
    for (const [index, line] of songLines.entries()) {
      const song = songOf.get(line);
      if (!song) continue;
      line.Liednummer = `C${index}`;
      writeSong(medium, song, { position: line.Liednummer });
    }
  },
  note({ own, medium, count }) {
    for (const line of own) line.Notizen = `Notiz ${count}`;
    write(medium, { notes: `Notiz ${count}` });
    medium.emptied.delete("notes");
  },
  name({ own, medium, line, song, count }) {
    const former = medium.file.title;
    if (former.startsWith("Name")) return;
    const title = `Name ${count}`;
    // One of two lines could as well be the old one.
    const titled = own.filter(({ Albumtitel }) => Albumtitel);
    const isOne = titled.length > 2 && line && titled.includes(line) && !(song && hasTwin(medium, song));
    for (const one of titled) one.Albumtitel = isOne && one !== line ? former : title;
    write(medium, { title });
  },
  "new song"(doing) {
    const { line, song, medium, count, isTitled, isText } = doing;
    if (!(line && song)) return;
    const added = { title: `Dazu ${count}`, position: `D${count}`, duration: "" };
    const cells: Line = { Liedtitel: added.title, Liednummer: added.position };
    const columns = ["Kennung", "Fach-Nr.", "Medien-Nr.", ...(isTitled && isText ? ["Albumtitel"] : [])];
    for (const column of columns) cells[column] = line[column] ?? "";
    addSong(doing, cells, medium, added, doing.tables.songs.indexOf(line));
  },
  "copied song"(doing) {
    const { line, song, medium, count, copied } = doing;
    // Of two edited lines nobody can tell which is the copy.
    if (!(line && song) || song.edited.size > 0) return;
    copied.add(song);
    const { id, ...copy } = { ...song.file, title: `Noch ${count}` };
    addSong(doing, { ...line, Liedtitel: copy.title }, medium, copy, doing.tables.songs.indexOf(line) + 1);
  },
  copy(doing) {
    copyMedium(doing, { "Medien-Nr.": `${90 + doing.count}` }, doing.tables.media.length);
  },
  "renamed copy"(doing) {
    const place = doing.choice % 2 === 0 ? doing.tables.media.length : 0;
    if (!doing.medium.isNew) copyMedium(doing, { Albumtitel: `Kopie ${doing.count}` }, place);
  },
  sort({ tables, choice }) {
    const column = ["Albumtitel", "Liedtitel", "Laufzeit", "Medien-Nr."][choice % 4] ?? "";
    for (const lines of new Set([tables.media, tables.songs])) {
      lines.sort((one, other) => ((one[column] ?? "") < (other[column] ?? "") ? -1 : 1));
    }
  },
  /** Programs also replace a text in the columns that are for nobody to see. */
  "replaced title"({ medium, songLines, line, song, count, isText, copied }) {
    const { title = "" } = song?.file ?? {};
    if (!(line && song) || title !== "Ende" || song.edited.size > 0 || copied.has(song)) return;
    for (const one of isText ? songLines : [line])
      for (const key of Object.keys(one)) one[key] = one[key]?.replaceAll(title, `Schluss ${count}`) ?? "";
    writeSong(medium, song, { title: `Schluss ${count}` });
  },
  "emptied note"({ own, medium, isText }) {
    if (!medium.file.notes || medium.edited.has("notes") || medium.isNew) return;
    for (const line of own) line.Notizen = "";
    medium.emptied.add("notes");
    if (isText) medium.file.notes = "";
  },
  "emptied time"({ medium, line, song }) {
    if (!(line && song?.file.duration) || song.edited.size > 0 || hasTwin(medium, song)) return;
    if (!medium.truth.tracks.includes(song.truth) || !sameSong(song.truth, song.file)) return;
    line.Laufzeit = "";
    medium.emptied.add("duration");
    song.file.duration = "";
  },
  "deleted song"({ medium, tables, line, song, isText, own, copied }) {
    const isLast = isText && own.filter(({ KlangfachCSV1 }) => KlangfachCSV1).length < 2;
    if (!(line && song) || isTouched(medium) || copied.has(song) || hasTwin(medium, song) || isLast) return;
    tables.songs.splice(tables.songs.indexOf(line), 1);
    medium.songs.splice(medium.songs.indexOf(song), 1);
  },
  "deleted medium"({ medium, own, songLines, tables, media }) {
    // Who copies a medium and deletes it has moved it.
    if (isTouched(medium) || media.some(({ copyOf }) => copyOf === medium)) return;
    medium.isDeleted = true;
    for (const line of own) tables.media.splice(tables.media.indexOf(line), 1);
    if (tables.songs !== tables.media)
      for (const line of songLines) tables.songs.splice(tables.songs.indexOf(line), 1);
  },
  "empty line": ({ tables, choice }) => void tables.songs.splice(choice, 0, {}),
} satisfies Record<string, (doing: Doing) => void>;

const isTouched = ({ edited, emptied, songs }: Medium) =>
  edited.size > 0 || emptied.size > 0 || songs.some(({ edited }) => edited.size > 0);

/** Without a line of its own a song can't be told from one that is called the same. */
const hasTwin = ({ exported }: Medium, { file }: Song) =>
  exported.tracks.filter((other) => sameSong(file, other)).length > 1;

type Deed = keyof typeof deeds;

/** What the program changes, of which the table knows nothing. */
const changes = {
  note: ({ record, count }) => void Object.assign(record, { notes: `Im Programm ${count}` }),
  name: ({ record, count }) => void Object.assign(record, { title: `Programm ${count}` }),
  cover: ({ record, count }) =>
    void Object.assign(record, { cover: `data:image/png;base64,BBB${count % 10}` }),
  "song title"({ song, count }) {
    if (song) song.title = `Gesungen ${count}`;
  },
  "song time"({ song }) {
    if (song) song.duration = "5:55";
  },
  "new song": ({ record, count }) =>
    void record.tracks.push({ title: `Später ${count}`, position: `S${count}`, duration: "1:11" }),
  "deleted song"({ record, song }) {
    if (song) record.tracks.splice(record.tracks.indexOf(song), 1);
  },
} satisfies Record<
  string,
  (change: { record: MediaRecord; song: MediaTrack | undefined; count: number }) => void
>;

const stepsOf = <What extends string>(what: readonly What[], maxLength: number) =>
  fc.array(fc.record({ what: fc.constantFrom(...what), album: fc.nat(2), song: fc.nat(4) }), { maxLength });
const changesOf = () => stepsOf(Object.keys(changes) as (keyof typeof changes)[], 2);

const form = fc.record({
  isText: fc.boolean(),
  isRetyped: fc.boolean(),
  /** Whoever deletes what the table describes gets it back from there. */
  isGone: fc.boolean(),
  separator: fc.constantFrom(";", ",", "\t"),
  lineEnd: fc.constantFrom("\n", "\r\n"),
});

export const evenings = fc.record({
  albums,
  steps: stepsOf(Object.keys(deeds) as Deed[], 5),
  meanwhile: changesOf(),
  later: changesOf(),
  form,
});
export type Given = typeof evenings extends fc.Arbitrary<infer One> ? One : never;

/** Nobody touches these. */
const others = [6, 7, 8].map((place) =>
  medium(`r${place}`, {
    title: `Album ${place}`,
    position: `${place}`,
    ...(place === 8 && { kind: "VC" }),
    tracks: TITLES.slice(0, place - 5).map((title, index) => ({ title, position: `${index}`, duration: "" })),
  }),
);

function makeItems(given: Given["albums"]): MediaRecord[] {
  return given.map(({ songs, numbers, hasIds }, index) =>
    medium(`m${index}`, {
      title: `Album ${index}`,
      notes: index === 0 ? "Alt" : "",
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
}

export interface Written {
  source: PlannedSource;
  evening: Evening;
  /** The collection when the file comes in. */
  now: MediaRecord[];
  given: Given;
}

/** `read`: may take the edited tables through a spreadsheet program first. */
export async function spend(given: Given, read = readEdited): Promise<Written> {
  const { albums, steps, meanwhile, form } = given;
  const touched = makeItems(albums);
  const items = [...touched, ...others];
  // Two new titles don't tell which of them is that of a copy, nor do as many lines of both.
  const has = (deed: Deed) => steps.some(({ what }) => what === deed);
  const clear = steps.filter(
    ({ what }) =>
      !(has("name") && (what === "renamed copy" || (what === "copied song" && form.isText))) &&
      // With the first line of a medium that was copied goes what tells the two from each other.
      !(what === "deleted song" && form.isText && (has("copy") || has("renamed copy"))),
  );
  const media = touched.map((file): Medium => {
    const truth = structuredClone(file);
    const songs = file.tracks.map(
      (song, place): Song => ({
        file: { ...song },
        truth: truth.tracks[place] as MediaTrack,
        edited: new Set(),
      }),
    );
    return {
      exported: file,
      file: { ...file },
      truth,
      edited: new Set(),
      emptied: new Set(),
      songs,
      isNew: false,
    };
  });
  // By its title people know which of two media at one place is the copy.
  const unnamed = meanwhile.filter(({ what }) => !(what === "name" && has("renamed copy")));
  if (!form.isGone)
    change(
      media.map(({ truth }) => truth),
      unnamed,
    );
  const now = structuredClone([...media.map(({ truth }) => truth), ...others]);
  let evening: Evening | undefined;
  const begin = (tables: Tables) => {
    evening = startEvening(tables, media, form.isText);
    evening.isTitled = clear.some(({ what }) => what === "renamed copy");
    for (const [count, step] of clear.entries()) act(evening, step, count);
  };
  const file = form.isText
    ? await editText(
        items,
        true,
        (lines) => {
          begin({ media: lines, songs: lines });
          if (form.isRetyped) retype(lines);
        },
        form,
      )
    : await editBothLists(items, begin);
  if (!evening) throw new Error("No table");
  return { source: await read(file), evening, now: form.isGone ? [] : now, given };
}

type EditedFile = string | readonly WorkbookTable[];

async function readEdited(file: EditedFile): Promise<PlannedSource> {
  return typeof file === "string" ? readImportFile({ name: "a.csv", text: file }) : workbookCandidates(file);
}

/** Who copies a medium copies its songs. */
function editBothLists(items: readonly MediaRecord[], begin: (tables: Tables) => void) {
  let media: Line[] = [];
  return editSheets(items, {
    Tonträger(lines) {
      media = lines;
    },
    Titel: (songs) => begin({ media, songs }),
  });
}

function startEvening(tables: Tables, media: Medium[], isText: boolean): Evening {
  const owners = new Map<Line, Medium>();
  const songOf = new Map<Line, Song>();
  for (const medium of media) {
    const isOwn = ({ Kennung }: Line) => Kennung === medium.file.id;
    for (const line of tables.media.filter(isOwn)) owners.set(line, medium);
    for (const [index, line] of tables.songs.filter(isOwn).entries()) {
      owners.set(line, medium);
      const song = medium.songs[index];
      if (song) songOf.set(line, song);
    }
  }
  return { tables, media, owners, songOf, copied: new Set(), isTitled: false, isText };
}

function act(evening: Evening, step: Given["steps"][number], count: number): void {
  const { tables, media, owners, songOf } = evening;
  const medium = media[step.album % media.length] as Medium;
  const isOwn = (line: Line) => owners.get(line) === medium;
  const songLines = tables.songs.filter(isOwn);
  const line = songLines[step.song % songLines.length];
  const song = line && songOf.get(line);
  const own = tables.media.filter(isOwn);
  if (own.length === 0) return;
  deeds[step.what]({ ...evening, medium, own, songLines, line, song, count, choice: step.song });
}

type IsKept = (record: MediaRecord, song: MediaTrack | undefined, what: keyof typeof changes) => boolean;

/** `count`: makes the new texts unlike those of earlier changes. */
function change(
  records: readonly MediaRecord[],
  steps: Given["later"],
  isKept: IsKept = () => false,
  count = 0,
) {
  for (const [index, { what, album, song: place }] of steps.entries()) {
    const record = records[album % records.length] as MediaRecord;
    const song = record.tracks[place % record.tracks.length];
    // Of two songs alike in everything nobody can tell which one has changed.
    const isAlike = record.tracks.filter((other) => song && sameSong(song, other)).length > 1;
    if (isKept(record, song, what) || (isAlike && what.includes("song") && what !== "new song")) continue;
    changes[what]({ record, song, count: count + index });
  }
}

function addSong(evening: Evening, line: Line, medium: Medium, track: MediaTrack, place: number): void {
  evening.tables.songs.splice(place, 0, line);
  evening.owners.set(line, medium);
  const song: Song = { file: { ...track }, truth: { ...track }, edited: new Set(["title"]) };
  evening.songOf.set(line, song);
  medium.songs.push(song);
  medium.truth.tracks.push(song.truth);
}

function copyMedium(doing: Doing, cells: Line, place: number): void {
  const { medium, own, songLines, songOf, media, tables, owners, isText } = doing;
  const { Albumtitel: title = medium.file.title, "Medien-Nr.": position = medium.file.position } = cells;
  // What stands at the place of another medium has to get a new one.
  const isFree = position !== medium.file.position;
  const file: MediaRecord = { ...medium.file, id: "", title, position: isFree ? position : "", tracks: [] };
  const copy: Medium = {
    exported: file,
    file,
    truth: { ...file, tracks: [] },
    edited: new Set(["title"]),
    emptied: new Set(),
    songs: [],
    isNew: true,
    copyOf: medium,
  };
  media.push(copy);
  if (!isText) {
    const lines = own.map((line) => ({ ...line, ...cells }));
    for (const line of lines) owners.set(line, copy);
    tables.media.splice(place, 0, ...lines);
  }
  // On the sheet for songs only a place of its own tells a copy from the medium that it was made of.
  const from = isText ? own : isFree ? songLines : [];
  if (from.length === 0) copy.like = medium.like ?? medium;
  const at = isText ? place : tables.songs.length;
  for (const [index, line] of from.entries()) {
    const song = songOf.get(line);
    const copied = { ...line, ...cells };
    if (!isText) delete copied.Albumtitel;
    if (song) addSong(doing, copied, copy, song.file, at + index);
    else {
      owners.set(copied, copy);
      tables.songs.splice(at + index, 0, copied);
    }
  }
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

/** Empty where all is as it should be. */
export interface Judged {
  faults: string[];
  /** What the person was asked, or told, that the file can't know. */
  told: string[];
}

export function judge({ source, evening, now, given }: Written): Judged {
  const { isGone, isText } = given.form;
  const faults: string[] = [];
  const told: string[] = [];
  const { media, tables, owners } = evening;
  const mediumOf = ({ candidate }: ImportPlanRow) =>
    owners.get(filled[(candidate.sourceRows[0] ?? 0) - 2] ?? {});
  const filled = tables.media.filter((line) => Object.values(line).some(Boolean));
  const songsOf = ({ like, songs, truth }: Medium, isOfFile: boolean) => [
    ...(like?.songs ?? []).map(({ file }) => file),
    ...(isOfFile ? songs.map(({ file }) => file) : truth.tracks),
  ];
  const wanted = (medium: Medium): MediaRecord => {
    const isOfFile = isGone || medium.isNew;
    return { ...(isOfFile ? medium.file : medium.truth), tracks: songsOf(medium, isOfFile) };
  };
  const decide = (row: ImportPlanRow, place: number): ImportDecision => {
    const medium = mediumOf(row);
    if (row.targetId && !(medium && isTouched(medium))) return { action: "skip" };
    const album: Record<string, unknown> = {};
    for (const { field, values } of row.doubts) {
      const truth = medium && (wanted(medium) as unknown as Record<string, unknown>)[field];
      if (values.some((value) => sameValue(value, truth))) album[field] = truth;
      else faults.push(`asks for ${field} without ${truth}: ${values.join()}`);
    }
    const isOccupied = row.issues.some((issue) => issue.includes("bereits belegt"));
    if (isOccupied) album.position = `frei ${place}`;
    return { action: row.targetId ? "update" : "add", album };
  };
  const first = takeOver(now, source, decide);
  const ofId = (id: string) => media.find(({ file, isNew }) => !isNew && file.id === id);
  /** Whether the program has changed it since it wrote the table. */
  const isChanged = (id: string) =>
    !sameValue(
      now.find((record) => record.id === id),
      ofId(id)?.exported,
    );
  checkCalm(
    "first",
    first.first,
    (id) => isChanged(id) || media.some((medium) => medium.file.id === id && isTouched(medium)),
  );
  const skipped = new Set(first.blocked.map(mediumOf));
  for (const { issues } of first.blocked) told.push(issues.join(" + "));

  // Where a medium is gone, nobody can tell it from its copy.
  const has = (deed: Deed) => given.steps.some(({ what }) => what === deed);
  const isAlike = isGone && has("renamed copy");
  const known = new Set(media.flatMap(({ file, isNew }) => (isNew ? [] : file.id)));
  const contentOf = ({ id, position, title, notes, cover, tracks }: MediaRecord) => ({
    id: !isAlike && known.has(id) ? id : "",
    position: isAlike ? "" : position.replace(/^frei.*/, ""),
    title,
    notes,
    cover,
    tracks: tracks.map((track) => JSON.stringify(Object.entries(track).toSorted())).toSorted(),
  });
  const expected = media.flatMap((medium) => {
    // Copies and albums that are gone come in as the table has them.
    if (medium.isDeleted && (isGone || medium.isNew)) return [];
    if (skipped.has(medium)) return now.find(({ id }) => !medium.isNew && id === medium.file.id) ?? [];
    const record = { ...wanted(medium) };
    const after = first.items.find(({ id }) => !medium.isNew && id === record.id);
    const row = first.rows.find(({ targetId }) => targetId === record.id);
    for (const column of isGone || medium.isNew ? [] : medium.emptied)
      if (!row?.issues.includes(CLEARED + column)) faults.push(`says nothing of the emptied ${column}`);
    // A text table doesn't know what it said before: the card shows both.
    for (const field of ["title", "notes"] as const) {
      if (!(isText && after && row && after[field] !== record[field])) continue;
      if (medium.edited.has(field) || !row.issues.includes(DIFFERS + field)) continue;
      told.push(`former ${field}`);
      record[field] = after[field];
    }
    // Nor does it of a song whose text stands the same in all of its cells.
    if (isText && after && !isSameSongs(now, medium.exported) && row?.status === "conflict") {
      told.push("former songs");
      record.tracks = after.tracks;
    }
    const { issues = [] } = first.rows.find((row) => mediumOf(row) === medium) ?? {};
    if (issues.includes(CUT_OFF)) record.cover = "";
    if (after && issues.includes("Abweichender Liedtitel an derselben Position")) {
      told.push("another title at the same position");
      record.tracks = after.tracks;
    }
    return record;
  });
  compare("first", first.items, [...expected, ...others]);

  // Some evenings later.
  const later = structuredClone([...first.items]);
  const own = later.filter(({ id }) => known.has(id));
  /** The table says something else there, and nobody can tell which is newer. */
  const isWritten: IsKept = ({ id }, song, what) => {
    const fields = { name: "title", note: "notes" } as const;
    // Of a medium that is gone its copy may have got the id.
    const own = media.filter(({ file, copyOf }) => file.id === id || copyOf?.file.id === id);
    if (what === "note" || what === "name") return own.some(({ edited }) => edited.has(fields[what]));
    const isOf = ({ truth, file }: Song) => song && (sameSong(truth, song) || sameSong(file, song));
    const songs = media.flatMap((medium) => medium.songs);
    return (
      what.includes("song") && what !== "new song" && songs.some((one) => one.edited.size > 0 && isOf(one))
    );
  };
  const calm = given.later.filter(({ what }) => !(what === "name" && has("renamed copy")));
  if (own.length > 0) change(own, calm, isWritten, 10);
  const isEditedFile = media.some((medium) => medium.isNew || isTouched(medium));
  const again = takeOver(later, source, (row) => {
    // Whoever has written nothing asks what differs.
    if (!isEditedFile) return { action: "skip" };
    const there = later.find(({ id }) => id === row.targetId) as unknown as Record<string, unknown>;
    const answers = row.doubts.map(({ field }) => [field, there?.[field]]);
    // What came in as new has a place there, and the card says so.
    return { action: row.targetId ? "update" : "skip", album: Object.fromEntries(answers) };
  });
  const settled = later.map((record) => {
    const after = again.items.find(({ id }) => id === record.id);
    const row = again.rows.find(({ targetId }) => targetId === record.id);
    const kept = { ...record };
    for (const field of ["title", "notes"] as const) {
      if (!isText || !after || after[field] === record[field] || !row?.issues.includes(DIFFERS + field))
        continue;
      told.push(`again former ${field}`);
      kept[field] = after[field];
    }
    const { exported } = ofId(record.id) ?? {};
    const isLeft =
      isSameSongs(now, exported) &&
      isSameSongs(
        later,
        first.items.find(({ id }) => id === record.id),
      );
    if (isText && after && !isLeft && row?.status === "conflict") {
      told.push("again former songs");
      kept.tracks = after.tracks;
    }
    return kept;
  });
  checkCalm("again", again.first, (id) => {
    const [before, after] = [first.items, later].map((items) => items.find((record) => record.id === id));
    const isBlocked = first.blocked.some(({ targetId }) => targetId === id);
    return isBlocked || isChanged(id) || !sameValue(before, after) || Boolean(ofId(id)?.emptied.size);
  });
  for (const { issues } of again.blocked) told.push(`again ${issues.join(" + ")}`);
  compare("again", again.items, settled);
  return { faults, told };

  /** Nobody is asked about media that nobody has touched. */
  function checkCalm(
    name: string,
    rows: readonly ImportPlanRow[],
    isExpected: (id: string) => boolean | undefined,
  ) {
    for (const { targetId, resolved, issues } of rows)
      if (targetId && !resolved && !isExpected(targetId))
        faults.push(`${name} asks for nothing: ${issues.join(" + ")}`);
  }

  function compare(name: string, after: readonly MediaRecord[], wished: readonly MediaRecord[]): void {
    const contents = (records: readonly MediaRecord[]) =>
      records.map((record) => JSON.stringify(contentOf(record), undefined, 1)).toSorted();
    const [found, right] = [contents(after), contents(wished)];
    const wrong = found.filter((text) => !right.includes(text));
    const missing = right.filter((text) => !found.includes(text));
    if (found.length !== right.length || wrong.length > 0 || missing.length > 0)
      faults.push(`${name}:\n${wrong.join("\n")}\ninstead of\n${missing.join("\n")}`);
  }
}

const isSameSongs = (records: readonly MediaRecord[], { id, tracks }: Partial<MediaRecord> = {}) =>
  sameValue(records.find((record) => record.id === id)?.tracks, tracks);

const sameSong = (one: MediaTrack, other: object) =>
  one.title === (other as MediaTrack).title && one.position === (other as MediaTrack).position;

/** The messages that keep a medium out until somebody has mended the file. */
const BLOCKING = [CONTRARY_LINES, REPEATED_SONG, "Liedzuordnung ist mehrdeutig"];

/** The collection after somebody has taken everything over, and answered what the cards ask. */
function takeOver(
  before: readonly MediaRecord[],
  source: PlannedSource,
  decide: (row: ImportPlanRow, place: number) => ImportDecision,
) {
  const decisions = new Map<string, ImportDecision>();
  const blocked: ImportPlanRow[] = [];
  const first = planImport(before, source).rows;
  // What is added first may take the place of another.
  for (let round = 0; round < 3; round += 1) {
    const plan = planImport(before, source, new Map(decisions));
    if (plan.unresolved === 0) return { items: plan.items, rows: plan.rows, first, blocked };
    for (const [place, row] of plan.rows.entries()) {
      if (!row.resolved) decisions.set(row.candidate.key, decide(row, place));
    }
  }
  for (const row of planImport(before, source, new Map(decisions)).rows) {
    if (row.resolved) continue;
    if (!row.issues.some((issue) => BLOCKING.includes(issue)))
      throw new Error(`Stuck: ${row.issues.join("\n")}`);
    blocked.push(row);
    decisions.set(row.candidate.key, { action: "skip" });
  }
  const { items, rows } = planImport(before, source, decisions);
  return { items, rows, first, blocked };
}
