/**
 * Finds recordings that are still there although all their known files are gone. A song may have taken another one's
 * place since the last scan: if it left the catalogue with its old name, its ratings would be lost.
 */
import type { MusicRecord1500 } from "../../shared/music";
import { formatOf } from "../formats";
import type { Library } from "../library";
import { isRootUnavailable } from "../sources/safe-file";
import { sleepTurn, visitInTurns } from "../values";
import { runJob } from "./jobs";
import type { StoredReview } from "./journal";
import { isUnchanged, readFiles, requireRead, takeReading } from "./read-file";
import { findLeaving, type ListedFolder, type RemovedLocation } from "./removals";
import { digestsOf } from "./same-recording";
import { folderSources } from "./source-walk";
import { findTreasured } from "./treasured";
import { type FoundFile, walkMusicFolder } from "./walk";

/** How long changed files are read while the user waits. The next scan has the time for more. */
const LONGEST_READING_MS = 60_000;

/** What tells files that may hold one of the recordings from all others. */
async function readSigns(records: Iterable<MusicRecord1500>) {
  const sizes = new Set<number | null>();
  /** Those in which a recording is known again after its tags were changed. */
  const formats = new Set<string | undefined>();
  await visitInTurns(records, sleepTurn, ({ locations }) => {
    for (const { audioHash, format, size, soundHash } of locations) {
      sizes.add(size);
      if (audioHash || soundHash) formats.add(format);
    }
  });
  return { sizes, formats };
}

/** A recording may have gone to a drive that isn't plugged in now. A folder that never comes back can be switched off. */
async function requireAllFolders(library: Library, folders: readonly ListedFolder[]): Promise<void> {
  const enabled = new Set<unknown>();
  for (const source of folderSources(library)) if (source.enabled) enabled.add(source.id);
  const listed = new Map<unknown, ListedFolder>(folders.map((folder) => [folder.source.id, folder]));
  await visitInTurns(library.catalogue.locations.values(), sleepTurn, ({ location }) => {
    const isHidden = listed.get(location.rootId)?.unread.hide(location.relativePath) ?? true;
    if (isHidden && enabled.has(location.rootId)) throw new Error("A music folder is out of reach");
  });
}

/**
 * Reads the catalogued files that changed and may hold one of the recordings, as a scan would. Gives the sizes of the
 * files whose content stays unknown; fails when it can't look at all files.
 */
async function readChangedFiles(
  library: Library,
  folders: readonly ListedFolder[],
  recordings: Iterable<MusicRecord1500>,
  /** Gets what files hold that came after the search. */
  digests: Set<unknown>,
  signal: AbortSignal,
): Promise<Set<number | null>> {
  const { formats, sizes } = await readSigns(recordings);
  const known = await library.catalogue.bySource();
  const unread = new Set<number | null>();
  let readingMs = 0;

  async function lookAt(file: FoundFile): Promise<void> {
    const { key, relativePath, source, status } = file;
    signal.throwIfAborted();
    if (!status || Number.isNaN(status.size)) throw new Error("A file is out of reach");
    const entry = known.get(key);
    if (entry && isUnchanged(entry.location, status)) return;
    if (!entry) unread.add(status.size);
    if (file.isAway) return void unread.add(status.size);
    if (!sizes.has(status.size) && !formats.has(formatOf(relativePath))) return;
    if (readingMs > LONGEST_READING_MS) throw new Error("Too much has changed");
    const start = performance.now();
    try {
      for (const song of await readFiles(library, source, [file], signal)) {
        if (entry) takeReading(library, entry, song);
        else for (const digest of digestsOf(requireRead(song).metadata)) digests.add(digest);
      }
    } catch (error) {
      if (signal.aborted || isRootUnavailable(error)) throw error;
      unread.add(status.size);
    }
    readingMs += performance.now() - start;
  }

  for (const { source, unread: hidden } of folders) {
    let isWhole = true;
    const onUnread = (folder: string) => {
      isWhole &&= hidden.hide(`${folder}/`);
    };
    for await (const files of walkMusicFolder(library, source, { withStatus: true, signal, onUnread })) {
      for (const file of files) await lookAt(file);
    }
    signal.throwIfAborted();
    if (!isWhole) throw new Error("A folder is out of reach");
  }
  return unread;
}

/**
 * Gives the ids of the files that have to stay in the catalogue although they are gone, because what the user made of
 * their recordings would go with them, and nobody can say yet that the recordings are gone too.
 */
export async function findMoved(
  library: Library,
  { findings }: StoredReview,
  folders: readonly ListedFolder[],
  entries: readonly RemovedLocation[],
): Promise<Set<string>> {
  const { catalogue } = library;
  const moved = new Set<string>();
  const leaving = await findTreasured(library, await findLeaving(library, entries));
  if (leaving.size === 0) return moved;

  const { revision } = catalogue;
  /** What new files held that could not be taken in. */
  const digests = new Set<unknown>();
  const unread = await runJob(library, async (signal) => {
    await requireAllFolders(library, folders);
    return readChangedFiles(library, folders, leaving, digests, signal);
  }).catch(() => undefined);
  if (catalogue.revision !== revision) await library.merging.mergeVerified();

  await visitInTurns(findings, sleepTurn, ({ metadata, state }) => {
    if (metadata && state === "pending") for (const digest of digestsOf(metadata)) digests.add(digest);
  });
  const mayBeThere = ({ locations }: MusicRecord1500) =>
    !unread ||
    locations.some((file) => unread.has(file.size) || digestsOf(file).some((digest) => digests.has(digest)));
  const stillLeaving = await findTreasured(library, await findLeaving(library, entries));
  await visitInTurns(entries, sleepTurn, ({ locationId }) => {
    const record = catalogue.locations.get(locationId)?.record;
    if (record && stillLeaving.has(record) && mayBeThere(record)) moved.add(locationId);
  });
  return moved;
}
