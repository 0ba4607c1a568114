/**
 * Tells which name a file has now. Of a file that nobody has read no more is known than its length and time, and the parts
 * of a talking book often have both in common. Then their names must tell them apart, and what stays open is left open:
 * a song that is missing can be found again, a heart at the wrong one can't.
 */
import { posix } from "node:path";
import { sleepTurn, visitInTurns } from "../values";

/** A file and its song, which may have several. */
interface SongFile {
  readonly record: object;
  readonly location: { readonly relativePath: string };
}

/** The files that have one length and time in common. */
export interface Alike<File extends SongFile> {
  /** Those that aren't at their places any more, also from earlier days. */
  gone: File[];
  /** Those that are new at theirs. */
  arrived: File[];
  /** Whether there are others, of which nothing has to be told. */
  hasOthers: boolean;
}

const pathOf = ({ location }: SongFile) => location.relativePath.replaceAll("\\", "/").toLowerCase();

/** What a path says of a file, equal before and after; an empty text says nothing. */
type Saying = (path: string) => string;
type Sayings = Readonly<Record<"gone" | "arrived", Saying>>;
/** Where other files of a folder went. */
type Ways = Map<string, Set<string>>;

const byNumbers = new Intl.Collator("en", { numeric: true });

const nameOf: Saying = (path) => posix.parse(path).name;
const numbersIn = (text: string) => (text.match(/\d+/g) ?? []).map(Number);
const foldersOf = (path: string, count: number) => posix.dirname(path).split("/").slice(-count).join("/");

/** What tells the files of a folder apart, the surest first. */
const names: readonly Saying[] = [
  posix.basename,
  (path) => numbersIn(nameOf(path)).join(" "),
  (path) => `${numbersIn(nameOf(path)).at(-1) ?? ""}`,
  (path) => `${numbersIn(nameOf(path))[0] ?? ""}`,
  (path) => (nameOf(path).match(/\p{L}+/gu) ?? []).join(" "),
];

/** What tells folders apart that have files of the same names. A file hardly ever goes alone. */
const folders: readonly Saying[] = [
  (path) => foldersOf(path, 2),
  (path) => foldersOf(path, 1),
  (path) => numbersIn(foldersOf(path, 1)).join(" "),
  () => "any",
];

function sayingsOf(ways: Ways): Sayings[] {
  const wayOf: Saying = (path) => {
    const [way = "", ...others] = ways.get(posix.dirname(path)) ?? [];
    return others.length === 0 ? way : "";
  };
  const places = [{ gone: wayOf, arrived: posix.dirname }, ...folders.map((folder) => sameFor(folder))];
  return places.flatMap(({ arrived, gone }) =>
    names.map((name) => ({ gone: joined(gone, name), arrived: joined(arrived, name) })),
  );
}

const sameFor = (saying: Saying): Sayings => ({ gone: saying, arrived: saying });

function joined(folder: Saying, name: Saying): Saying {
  return (path) => (folder(path) && name(path) ? `${folder(path)}/${name(path)}` : "");
}

/** Whether the numbers of two files say that they aren't one. */
function isContradicted(gone: SongFile, arrived: SongFile): boolean {
  const [before = [], after = []] = [gone, arrived].map((file) => numbersIn(nameOf(pathOf(file))));
  return before.length > 0 && after.length > 0 && !before.some((number) => after.includes(number));
}

/** Files in whose paths nothing but numbers differs, in their order. */
function numbered<File extends SongFile>(files: readonly File[]): File[] {
  const patterns = new Set(files.map((file) => pathOf(file).replaceAll(/\d+/g, "0")));
  return patterns.size === 1 ? files.toSorted((a, b) => byNumbers.compare(pathOf(a), pathOf(b))) : [];
}

type Pair<File> = readonly [gone: File, arrived: File];

/** As many files as before, in an order that can be told: also a book that began with 0 and now begins with 1. */
function pairInOrder<File extends SongFile>({ arrived, gone, hasOthers }: Alike<File>): Pair<File>[] {
  if (hasOthers || gone.length !== arrived.length) return [];
  const after = numbered(arrived);
  return after.length > 0 ? numbered(gone).map((file, place) => [file, after[place] as File]) : [];
}

function pairByName<File extends SongFile>({ arrived, gone }: Alike<File>, sayings: Sayings): Pair<File>[] {
  const after = onlyOnes(arrived, sayings.arrived);
  return [...onlyOnes(gone, sayings.gone)].flatMap(([said, file]) => {
    const other = after.get(said);
    return file && other ? [[file, other]] : [];
  });
}

/** The files by what their paths say; nothing where those of several songs say the same. */
function onlyOnes<File extends SongFile>(
  files: readonly File[],
  saying: Saying,
): Map<string, File | undefined> {
  const said = new Map<string, File | undefined>();
  for (const file of files) {
    const text = saying(pathOf(file));
    const isOnly = !said.has(text) || said.get(text)?.record === file.record;
    if (text !== "") said.set(text, isOnly ? file : undefined);
  }
  return said;
}

/** One song is left without a file, and no more files than it had are new. */
function pairLast<File extends SongFile>(
  { arrived, gone }: Alike<File>,
  isFound: (file: File) => boolean,
): Pair<File>[] {
  const left = gone.some((file) => !isFound(file)) ? gone.filter((file) => !isFound(file)) : gone;
  const lost = left.every(({ record }) => record === left[0]?.record) ? left.slice(-arrived.length) : [];
  const pairs =
    lost.length === arrived.length
      ? arrived.map((file, place): Pair<File> => [lost[place] as File, file])
      : [];
  return pairs.some(([before, after]) => isContradicted(before, after)) ? [] : pairs;
}

/** Gives the new file for each that is gone, as far as that can be known. */
export async function findNewNames<File extends SongFile>(
  files: readonly Alike<File>[],
): Promise<Map<File, File>> {
  const found = new Map<File, File>();
  const songs = new Set<object>();
  const ways: Ways = new Map();
  let open = files;

  function take(alike: Alike<File>, pairs: readonly Pair<File>[]): void {
    for (const [before, after] of pairs) {
      found.set(before, after);
      songs.add(before.record);
      const folder = posix.dirname(pathOf(before));
      ways.set(folder, (ways.get(folder) ?? new Set()).add(posix.dirname(pathOf(after))));
    }
    alike.gone = alike.gone.filter((file) => !found.has(file));
    alike.arrived = alike.arrived.filter((file) => !pairs.some(([, after]) => after === file));
    alike.hasOthers = true;
  }

  /** Tells files apart in one way, wherever some are left; gives whether that told any. */
  async function tell(pair: (alike: Alike<File>) => Pair<File>[]): Promise<boolean> {
    const before = found.size;
    await visitInTurns(open, sleepTurn, (alike) => {
      const pairs = pair(alike);
      if (pairs.length > 0) take(alike, pairs);
    });
    open = open.filter(({ arrived, gone }) => gone.length > 0 && arrived.length > 0);
    return found.size > before;
  }

  async function tellByName(): Promise<boolean> {
    for (const sayings of sayingsOf(ways)) {
      if (await tell((alike) => pairByName(alike, sayings))) return true;
    }
    return false;
  }

  const tellLast = () => tell((alike) => pairLast(alike, ({ record }) => songs.has(record)));

  await tell(pairInOrder);
  // Whatever becomes known tells where folders went, and so more of their files.
  while (open.length > 0 && ((await tellByName()) || (await tellLast())));
  return found;
}
