/**
 * Keeps favourites and playlists in step between computers, through one file in a folder that a sync client carries from
 * one to the other.
 *
 * Each computer has notes of its own (`list-sync-state`): the shared file as it was last seen, and the changes that it
 * doesn't hold yet. Both together are the lists as they should be. After each sync and each scan the library is brought
 * in line with them (`shared-lists`). Two things need more than that:
 *
 * - Of two computers that write at the same time, the folder keeps one file. Marks in it tell the other computer that its
 *   changes are missing there, and it writes them again (`list-writes`).
 * - Every program knows songs by their paths, so these stand in the file. But a path means another song once files were
 *   renamed, and each computer learns of that at another time. So here lists hold names that tell what songs sound like,
 *   or at least how long their files are, where OneDrive hasn't downloaded them.
 *   The file also says which of them its paths mean (`song-names`), and whoever sees a song elsewhere tells the others
 *   (`song-places`, `song-news`). `find-songs` finds the recordings.
 */
import { randomUUID } from "node:crypto";
import { lstat, mkdir } from "node:fs/promises";
import { join } from "node:path";
import { waitWithin } from "../../../shared/async";
import { canBeRaised } from "../../../shared/checks";
import { settingsNames } from "../../../shared/data-names";
import { CodedError, errorCode } from "../../../shared/errors";
import type { ListSync } from "../../extensions";
import { sleepTurn, takeInTurns, visitInTurns } from "../../values";
import {
  combineRows,
  fileDocument,
  haveSameRows,
  LIST_FILE_LIMIT,
  type ListFile,
  type ListRows,
  noRows,
  readFileDocument,
  rowsDocument,
} from "./list-file";
import {
  combined,
  countRows,
  freshState,
  hasNews,
  hasSongNames,
  type ListSyncState,
  piecesOf,
  readStateDocument,
  stateText,
  withChange,
} from "./list-sync-state";
import {
  changesOver,
  compareFiles,
  keepWritten,
  lastWriteOf,
  markWrite,
  newRows,
  rowsAt,
  type WrittenRows,
  withoutOvertaken,
  writerAt,
} from "./list-writes";
import type { AppliedLists, ListSyncCallbacks } from "./shared-lists";
import { LIST_FILE_NAME, NEW_PLAYLIST_PREFIX, trackPathKey } from "./shared-paths";
import type { SongNews } from "./song-news";
import {
  comparePlaces,
  knownSongs,
  lacksPlaces,
  nameAsBefore,
  nameSongsAnew,
  placesOf,
  takePlaces,
} from "./song-places";
import { fingerprintOf, parseLists, readLists, writeLists } from "./stored-lists";

const STATE_LIMIT = 96 * 1024 * 1024;
/** The program's end waits for the write, and a network drive that went away may never answer. */
const WRITE_MS = 20_000;

interface ListSyncOptions extends ListSyncCallbacks {
  userDataPath: string;
  /** How long the shared file may take to be read. */
  timeoutMs?: number;
  /** Leaves alone what earlier generations of the program shared. */
  ignoreExistingPlaylists?: boolean;
}

interface FoundFile {
  readonly file: ListFile;
  /** Without what earlier generations shared. */
  readonly own: ListFile;
  readonly fingerprint: string;
}

/** What notes keep of a shared file. */
function mirrorOf({ file, fingerprint, own }: FoundFile): Pick<ListSyncState, "mirror" | "fingerprint"> {
  return { mirror: own, fingerprint: file === own ? fingerprint : undefined };
}

/** The number that this computer's next write gets. */
function nextWriteOf({ mirror, writer, written }: ListSyncState): number {
  return Math.max(lastWriteOf(mirror ?? noRows, writer), written.at(-1)?.write ?? 0) + 1;
}

/** Its operations never overlap: whoever calls them lets one end before the next. */
export function createOneDriveListSync({
  apply,
  collect,
  ignoreExistingPlaylists = false,
  timeoutMs = 4500,
  userDataPath,
}: ListSyncOptions): ListSync {
  const stateFile = join(userDataPath, settingsNames.listSync);
  let state: ListSyncState | undefined;
  let error: string | null = null;
  let unresolved = 0;
  let loadFailed = false;
  let localWritePending = false;
  /** The shared file as it was last read or written: mostly nobody changed it since. */
  let known: FoundFile | undefined;
  /** Whether the library has all that the notes hold. What the user changes gets into both. */
  let isApplied = false;
  /** What the user changed since the start: nobody can have followed that with something newer before. */
  let fresh = noRows;

  const isOwn = (id: string) => !ignoreExistingPlaylists || id.startsWith(NEW_PLAYLIST_PREFIX);

  function ownRows<Rows extends ListRows>(rows: Rows): Rows {
    if ([...rows.playlists.keys()].every(isOwn)) return rows;
    return { ...rows, playlists: new Map([...rows.playlists].filter(([id]) => isOwn(id))) };
  }

  function noteFailure(failure: unknown): void {
    const code = errorCode(failure);
    error = code === "list_conflict" || code === "list_format" ? code : "list_unavailable";
  }

  async function persist(next: ListSyncState): Promise<void> {
    state = next;
    localWritePending = true;
    await mkdir(userDataPath, { recursive: true });
    await writeLists(stateFile, stateText(next), STATE_LIMIT);
    localWritePending = false;
  }

  async function readShared(folder: string): Promise<FoundFile | undefined> {
    const read = async () => {
      if (!(await lstat(folder)).isDirectory()) throw unavailable();
      return readLists(join(folder, LIST_FILE_NAME), LIST_FILE_LIMIT);
    };
    const bytes = await waitWithin(read, { timeout: { milliseconds: timeoutMs, error: unavailable } });
    if (!bytes) return undefined;
    const fingerprint = await takeInTurns(fingerprintOf(bytes));
    if (fingerprint === known?.fingerprint) return known;
    const named = await takeInTurns(readFileDocument(await parseLists(bytes)));
    const file = await takeInTurns(nameAsBefore(named, state?.mirror));
    return { file, own: ownRows(file), fingerprint };
  }

  /** Of earlier notes the paths mean what the library last saw there, whatever lies there by now. */
  async function reapply(isEarlier = false): Promise<void> {
    if (!state?.enabled) return;
    isApplied = false;
    try {
      const news = await applyTo(state, isEarlier);
      // Others may have rated a song by its former name. Under one name it is clear which rating holds.
      if (news && news.named.size > 0) await applyTo(state, isEarlier);
      isApplied = unresolved === 0;
    } catch (failure) {
      noteFailure(failure);
    }
  }

  async function applyTo(current: ListSyncState, isEarlier: boolean): Promise<SongNews | undefined> {
    const { folder, localOnlyPlaylists } = current;
    const rows = await takeInTurns(rowsDocument(combined(current)));
    const applied = await apply(folder, rows, localOnlyPlaylists, { ...knownSongs(current), isEarlier });
    unresolved = applied.unresolved;
    await takeNews(current, applied);
    return applied.news;
  }

  /** Takes in what the library told about the songs. */
  async function takeNews(before: ListSyncState, { news }: AppliedLists): Promise<void> {
    if (!news) return;
    const next = takePlaces(news.named.size > 0 ? await nameAnew(before, news) : before, news);
    if (next !== before) await persist(next);
  }

  async function nameAnew(before: ListSyncState, { named }: SongNews): Promise<ListSyncState> {
    const rename = <Rows extends ListRows>(rows: Rows) => takeInTurns(nameSongsAnew(rows, named));
    let mirror = before.mirror && (await rename(before.mirror));
    if (known) {
      const file = await rename(known.file);
      const own = ownRows(file);
      // As long as both are the same nobody has to compare them.
      if (known.own === before.mirror) mirror = own;
      known = { ...known, file, own };
    }
    const written: WrittenRows[] = [];
    for (const { before: old, rows, write } of before.written) {
      written.push({ write, rows: await rename(rows), before: await rename(old) });
    }
    fresh = await rename(fresh);
    const moved = new Map([...before.moved].filter(([song]) => !named.has(song)));
    return { ...before, mirror, pending: await rename(before.pending), written, moved };
  }

  /** Takes over a shared file that others wrote, with the changes of this computer that it doesn't know. */
  async function takeShared(before: ListSyncState, found: FoundFile): Promise<ListSyncState> {
    const { own: shared } = found;
    const { mirror = noRows, pending, writer, written } = before;
    const seen = lastWriteOf(shared, writer);
    const unseen = written.filter(({ write }) => write > seen);
    // These notes are a copy: their writer went on without them, in this place before a backup was put back, or elsewhere.
    const isCopy = seen > lastWriteOf(mirror, writer);
    const own = isCopy
      ? combineRows(withoutOvertaken(pending, mirror, shared), rowsAt(pending, fresh))
      : pending;
    return {
      ...before,
      ...mirrorOf(found),
      pending: changesOver(shared, mirror, unseen, own),
      writer: isCopy ? writerAt(userDataPath) : writer,
      written: [],
      ...(await takeInTurns(comparePlaces(before, shared, isCopy, unseen.length > 0))),
    };
  }

  /** The notes once the folder holds what waited in them. */
  function noteWritten(before: ListSyncState, found: FoundFile): ListSyncState {
    const { mirror = noRows, pending, writer, written } = before;
    const write = lastWriteOf(found.own, writer);
    const rows = { write, rows: ownRows(pending), before: rowsAt(mirror, pending) };
    return {
      ...before,
      ...mirrorOf(found),
      pending: noRows,
      written: keepWritten([...written, rows]),
      moved: new Map(),
    };
  }

  /** Whether the program ended after it wrote this file, and before it noted that. */
  async function isUnnoted(before: ListSyncState, { own }: FoundFile): Promise<boolean> {
    const write = nextWriteOf(before);
    if (lastWriteOf(own, before.writer) !== write) return false;
    return takeInTurns(haveSameRows(own, markWrite(combined(before), before.writer, write)));
  }

  /** Offers what the library holds, once. What others shared already stays as they have it. */
  async function seed(before: ListSyncState, shared: ListRows): Promise<ListSyncState> {
    const known = combineRows(shared, before.pending);
    const found = await collect(before.folder, await takeInTurns(rowsDocument(known)), knownSongs(before));
    const favorites = new Map(before.pending.favorites);
    await visitInTurns(found.favorites, sleepTurn, (row) => {
      const key = trackPathKey(row.path);
      if (!known.favorites.has(key)) favorites.set(key, row);
    });
    const playlists = new Map(before.pending.playlists);
    for (const row of found.playlists) if (!known.playlists.has(row.id)) playlists.set(row.id, row);
    const localOnlyPlaylists = new Set([...before.localOnlyPlaylists, ...found.localOnlyPlaylists]);
    return { ...before, seeded: true, pending: { favorites, playlists }, localOnlyPlaylists };
  }

  async function publish(current: ListSyncState, found: FoundFile | undefined): Promise<void> {
    const { folder, moved, writer } = current;
    const foreign = [...(found?.file.playlists ?? [])].filter(([id]) => !isOwn(id));
    const rows = combineRows(combined(current), { favorites: new Map(), playlists: new Map(foreign) });
    if (found && moved.size === 0 && (await takeInTurns(haveSameRows(rows, found.file)))) {
      return persist({ ...current, ...mirrorOf(found), pending: noRows });
    }
    const history =
      found && canBeRaised(found.file.revision) ? found.file : { libraryId: randomUUID(), revision: 0 };
    const file: ListFile = {
      libraryId: history.libraryId,
      revision: history.revision + 1,
      ...markWrite(rows, writer, nextWriteOf(current)),
      places: placesOf(current),
    };
    const text = piecesOf(file, fileDocument);
    const checkUnchanged = async () => {
      if ((await readShared(folder))?.fingerprint !== found?.fingerprint) throw conflict();
    };
    const fingerprint = await waitWithin(
      () => writeLists(join(folder, LIST_FILE_NAME), text, LIST_FILE_LIMIT, checkUnchanged),
      { timeout: { milliseconds: WRITE_MS, error: unavailable } },
    );
    known = { file, own: ownRows(file), fingerprint };
    await persist(noteWritten(current, known));
  }

  async function reconcile(publishes: boolean): Promise<void> {
    if (!state?.enabled) return;
    try {
      const found = await readShared(state.folder);
      known = found;
      const shared = found?.own;
      const meeting = await compareFiles(state.mirror, shared);
      if (meeting === "older") throw conflict();
      let next = state;
      if (found && meeting !== "same") {
        next = (await isUnnoted(state, found)) ? noteWritten(state, found) : await takeShared(state, found);
      }
      const writer = writerAt(userDataPath, next.writer);
      // Notes that were brought from another computer are this one's own from now on, but not what that one wrote.
      if (writer !== next.writer) next = { ...next, writer, written: [] };
      if (!next.seeded) next = await seed(next, shared ?? noRows);
      isApplied &&= next === state;
      if (localWritePending || next !== state) await persist(next);
      // Both wrote at the same time. All of it is here now, and the next sync shares it.
      if (meeting === "rival") throw conflict();
      error = null;
      if (!isApplied || (publishes && (await takeInTurns(lacksPlaces(state))))) await reapply();
      if (publishes && error === null && hasNews(state)) await publish(state, known);
    } catch (failure) {
      noteFailure(failure);
      await reapply();
    }
  }

  return {
    get folder() {
      return state?.enabled ? state.folder : undefined;
    },

    status: () => ({
      enabled: state?.enabled === true,
      folder: state?.folder ?? null,
      pending: state ? countRows(state.pending) : 0,
      unresolved,
      localOnlyPlaylists: state?.localOnlyPlaylists.size ?? 0,
      error,
    }),

    async initialize() {
      try {
        const bytes = await readLists(stateFile, STATE_LIMIT);
        if (!bytes) return;
        const document = await parseLists(bytes);
        const stored = await takeInTurns(readStateDocument(document));
        state = {
          ...stored,
          mirror: stored.mirror && ownRows<ListFile>(stored.mirror),
          pending: ownRows(stored.pending),
          localOnlyPlaylists: new Set([...stored.localOnlyPlaylists].filter(isOwn)),
        };
        const { fingerprint, mirror } = state;
        if (mirror && fingerprint) known = { file: mirror, own: mirror, fingerprint };
        if (!hasSongNames(document)) await reapply(true);
      } catch (failure) {
        loadFailed = true;
        noteFailure(failure);
        return;
      }
      await reconcile(false);
    },

    async enable(folder) {
      if (loadFailed) return;
      let isKnown = state?.folder === folder;
      if (state && !isKnown && countRows(state.pending) > 0) {
        // Changes wait for the lists of the earlier folder. They go along only where these lists are.
        const found = await readShared(folder).catch(() => undefined);
        isKnown = found !== undefined && found.file.libraryId === state.mirror?.libraryId;
        // Who switched the sharing off before doesn't wait for that folder any more, and begins anew.
        if (!isKnown && state.enabled) {
          error = "list_conflict";
          return;
        }
      }
      try {
        await persist(
          state && isKnown ? { ...state, folder, enabled: true } : freshState(folder, writerAt(userDataPath)),
        );
      } catch (failure) {
        return noteFailure(failure);
      }
      await reconcile(false);
    },

    async disable() {
      if (!state?.enabled) return;
      try {
        await persist({ ...state, enabled: false });
        isApplied = false;
        error = null;
        unresolved = 0;
      } catch (failure) {
        noteFailure(failure);
      }
    },

    async remember(change) {
      if (!state?.enabled) return;
      const next = withChange(state, change);
      if (next === state) return;
      fresh = combineRows(fresh, newRows(next.pending, state.pending));
      await persist(next).catch(noteFailure);
    },

    reapply: () => reapply(),

    get needsFlush() {
      if (!state?.enabled) return false;
      return !state.seeded || localWritePending || hasNews(state);
    },

    flush: () => reconcile(true),
  };
}

function conflict(): CodedError {
  return new CodedError("list_conflict", "The shared lists don't follow the last known ones");
}

function unavailable(): CodedError {
  return new CodedError("list_unavailable", "The shared lists can't be reached");
}
