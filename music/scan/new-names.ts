/**
 * Tells which name a file has now that nobody has read. No more is known of it than its length and time, and the parts of
 * a talking book often have both in common. Three signs tell them apart, and what these leave open stays open: a song that is
 * missing can be found again, a heart at the wrong one can't.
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
  readonly gone: File[];
  /** Those that are new at theirs. */
  readonly arrived: File[];
  /** Whether there are others, of which nothing has to be told. */
  hasOthers: boolean;
}

const pathOf = ({ location }: SongFile) => location.relativePath.replaceAll("\\", "/").toLowerCase();
const folderOf = (file: SongFile) => posix.dirname(pathOf(file));
const nameOf = (file: SongFile) => posix.basename(pathOf(file));
const numbersOf = (file: SongFile) => (posix.parse(pathOf(file)).name.match(/\d+/g) ?? []).map(Number);
const byNumbers = new Intl.Collator("en", { numeric: true });

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>(items.map((item) => [keyOf(item), []]));
  for (const item of items) groups.get(keyOf(item))?.push(item);
  return groups;
}

/** The last known file of each song. */
function lastFiles<File extends SongFile>(files: readonly File[]): File[] {
  return [...new Map(files.map((file) => [file.record, file])).values()];
}

/** Gives for a folder the one to which it went: all new files there may have come from it, and from no other. */
async function findFolders(files: readonly Alike<SongFile>[]): Promise<Map<string, string | undefined>> {
  /** What a file keeps when its folder goes, the surest first: the CDs of a book have parts of the same names. */
  const signsOf = (file: SongFile) => [`${posix.basename(folderOf(file))}/${nameOf(file)}`, nameOf(file), ""];
  const origins = new Map<string, string[]>();
  await visitInTurns(files, sleepTurn, ({ arrived, gone }) => {
    const folders = new Map<string, Set<string>>();
    for (const file of lastFiles(gone)) {
      for (const sign of signsOf(file)) {
        folders.set(sign, (folders.get(sign) ?? new Set()).add(folderOf(file)));
      }
    }
    for (const file of arrived) {
      const alike = folders.get(signsOf(file).find((sign) => folders.has(sign)) ?? "") ?? new Set();
      const known = origins.get(folderOf(file))?.filter((folder) => alike.has(folder));
      origins.set(folderOf(file), known ?? [...alike]);
    }
  });
  const found = new Map<string, string | undefined>();
  for (const [folder, [origin, ...others]] of origins) {
    if (origin && others.length === 0) found.set(origin, found.has(origin) ? undefined : folder);
  }
  return found;
}

/** Files with numbers in their names, in whose paths nothing else differs, in their order. */
function numbered<File extends SongFile>(files: readonly File[]): File[] {
  const patterns = new Set(files.map((file) => pathOf(file).replaceAll(/\d+/g, "0")));
  if (patterns.size !== 1 || files.some((file) => numbersOf(file).length === 0)) return [];
  return files.toSorted((a, b) => byNumbers.compare(pathOf(a), pathOf(b)));
}

/** Whether the numbers in two names say that they aren't those of one file. */
function isContradicted(gone: SongFile, arrived: SongFile): boolean {
  const [before, after] = [numbersOf(gone), numbersOf(arrived)];
  return before.length > 0 && after.length > 0 && !before.some((number) => after.includes(number));
}

/** Gives the new file for each that is gone, as far as that can be known. */
export async function findNewNames<File extends SongFile>(
  files: readonly Alike<File>[],
): Promise<Map<File, File>> {
  const found = new Map<File, File>();
  const folders = await findFolders(files);
  await visitInTurns(files, sleepTurn, ({ arrived, gone, hasOthers }) => {
    /** Beside others that are alike, numbers may say that a part was deleted and the next ones moved up. */
    function take(before: readonly File[], after: readonly File[]): void {
      const pairs = before.map((file, place) => [file, after[place] as File] as const);
      if (hasOthers && pairs.some((pair) => isContradicted(...pair))) return;
      for (const pair of pairs) found.set(...pair);
    }

    const songs = lastFiles(gone);
    // One song is gone, and no more files are new than it had.
    if (songs.length === 1 && arrived.length <= gone.length) take(gone.slice(-arrived.length), arrived);
    if (songs.length === 1) return;

    const books = groupBy(songs, (file) => folders.get(folderOf(file)) ?? folderOf(file));
    for (const [folder, after] of groupBy(arrived, folderOf)) {
      const before = books.get(folder) ?? [];
      const [first, then] = [numbered(before), numbered(after)];
      if (first.length > 0 && first.length === then.length) {
        // A book was numbered anew as a whole: it has as many parts as before, in their order.
        take(first, then);
      } else {
        // Its folder was renamed or moved, and all parts that are left kept their names.
        const names = new Map(before.map((file) => [nameOf(file), file]));
        const kept = after.flatMap((file) => names.get(nameOf(file)) ?? []);
        if (kept.length === after.length) take(kept, after);
      }
    }
  });
  return found;
}
