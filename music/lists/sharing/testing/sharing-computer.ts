/** A computer that shares its lists through its music folder: the real library with the real list sync. */
import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { FavouriteStage } from "../../../../shared/music";
import type { ListSync } from "../../../extensions";
import type { Library } from "../../../library";
import { listFolders } from "../../../reading/folders";
import type { Readers } from "../../../reading/readers";
import { findFile, readSong } from "../../../reading/songs";
import { recordOf, scan, startLibrary } from "../../../scan/testing/test-library";
import { createOneDriveListSync } from "../list-sync";
import { LIST_FILE_NAME } from "../shared-paths";

export interface SharingComputer {
  readonly music: string;
  readonly library: Library;
  readonly sync: ListSync;
  restart(): Promise<void>;
  scan(): Promise<void>;
  /** Looks for changes and confirms all of them. */
  review(): Promise<void>;
  rate(title: string, stage: FavouriteStage): Promise<void>;
  saveList(id: string, titles: readonly string[], albumMode?: boolean): Promise<void>;
  /** The titles that have a heart, each with its stage, and those of each list. */
  lists(): Record<string, unknown>;
}

/** Reads in this thread: a test has no time for others to start. */
const readers: Readers = {
  listFolders: async (root, folders, withStatus, { onProgress }) =>
    listFolders(root, folders, withStatus, onProgress),
  findFiles: async (root, paths) =>
    Float64Array.from((await Promise.all(paths.map((path) => findFile(root, path)))).flat()),
  readSongs: (root, paths, { onProgress }) =>
    Promise.all(paths.map((path) => readSong(root, path, onProgress))),
  close: () => {},
};

export async function startSharing(
  folder: string,
  prepare: (library: Library) => void = () => {},
): Promise<SharingComputer> {
  const music = join(folder, "Musik");

  async function start(): Promise<Library> {
    const started = await startLibrary(folder, (library) => ({
      listSync: createOneDriveListSync({
        userDataPath: library.options.userDataPath,
        collect: (...lists) => library.lists.collect(...lists),
        apply: (...lists) => library.lists.apply(...lists),
      }),
    }));
    await started.listTasks.settled();
    prepare(started);
    return Object.assign(started, { readers });
  }

  let library = await start();
  await scan(library);
  await library.extensions.listSync.enable(music);
  const titleOf = (id: string) => library.catalogue.findRecord(id)?.title;
  return {
    music,
    get library() {
      return library;
    },
    get sync() {
      return library.extensions.listSync;
    },
    async restart() {
      library = await start();
    },
    async scan() {
      await scan(library);
    },
    async review() {
      const { scanId } = await library.review.startPreview100();
      await library.job?.ended;
      await library.review.actions.confirmScanFindings({ scanId, all: true });
    },
    async rate(title, favouriteStage110) {
      await library.lists.actions.update({ id: recordOf(library, title).id, favouriteStage110 });
    },
    async saveList(id, titles, albumMode = false) {
      const recordIds = titles.map((title) => recordOf(library, title).id);
      await library.lists.actions.playlist({ operation: "save", id, name: id, albumMode, recordIds });
    },
    lists() {
      const { playlists, records } = library.catalogue;
      const rated = [...records.values()].filter(({ favourite }) => favourite);
      return Object.fromEntries([
        ...rated.map(({ title, topFavourite110 }) => [title, topFavourite110 ? 2 : 1]),
        ...playlists.map(({ id, recordIds }) => [id, recordIds.map(titleOf)]),
      ]);
    },
  };
}

/** Brings the music of one computer to another one, as a sync client does; the lists have their own time. */
export function carryMusic(from: SharingComputer, to: SharingComputer): void {
  const isMusic = (name: string) => name !== LIST_FILE_NAME;
  for (const name of readdirSync(to.music).filter(isMusic)) rmSync(join(to.music, name), { recursive: true });
  for (const name of readdirSync(from.music).filter(isMusic)) {
    cpSync(join(from.music, name), join(to.music, name), { recursive: true, preserveTimestamps: true });
  }
}

export function carryLists(from: SharingComputer, to: SharingComputer): void {
  writeFileSync(join(to.music, LIST_FILE_NAME), readFileSync(join(from.music, LIST_FILE_NAME)));
}
