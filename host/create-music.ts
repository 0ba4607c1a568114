/** Gives the music library what only the host knows, also what was prepared for one owner. */
import { join } from "node:path";
import type { MusicLibrary, OwnerIndex } from "../music/contract";
import type { OwnedCloud } from "../music/share/contract";
import type { PreparedSources } from "../music/share/prepared-sources";
import type { BuildMetadata } from "./build-edition";
import type { DataFolders } from "./data/data-folder";
import type { FileDialogs } from "./file-dialogs";
import type { Host, ServiceFactories } from "./services";
import { oneDriveFolders, userFolder } from "./user-folders";

interface MusicStart {
  host: Host;
  build: BuildMetadata;
  data: DataFolders;
  factories: ServiceFactories;
}

interface OwnerMusic {
  ownedCloud1990: OwnedCloud | undefined;
  ownerIndex: OwnerIndex | undefined;
}

/** The share and the index that an owner has prepared in the data folder, or else those of a build for one owner. */
export async function prepareOwnerMusic({ host, data, factories }: MusicStart): Promise<OwnerMusic> {
  const setup = await readPrivateSources(factories, host.programDirectory);
  const seed = setup?.seed ?? factories.ownerSeed;
  const ownedCloud1990 = factories.ownerOneDrive?.({
    dataPath: data.dataPath,
    userDataPath: data.userDataPath,
    safeStorage: host.desktop.strings,
    seed,
    inventoryFile: setup?.inventoryFile,
  });
  const file = join(host.hostDirectory, "music-index1990.jsonl.gz");
  return { ownedCloud1990, ownerIndex: setup?.index ?? (seed?.index && { ...seed.index, file }) };
}

interface MusicParts extends OwnerMusic {
  dialogs: FileDialogs;
  startupReady3000: Promise<void>;
}

export function createMusic(
  { host, build, data, factories }: MusicStart,
  { dialogs, ownedCloud1990, ownerIndex, startupReady3000 }: MusicParts,
): MusicLibrary | undefined {
  const { desktop, emit, hostDirectory, platform, programDirectory } = host;
  const { privateEdition } = build;
  const isWindows = platform === "win32";
  const shipped = join(hostDirectory, "web/data");
  return factories.music?.({
    dataPath: data.dataPath,
    userDataPath: data.userDataPath,
    programDirectory,
    startupReady3000,
    ownedCloud1990,
    ownerIndex1990: privateEdition ? undefined : ownerIndex,
    personalHome6800: privateEdition,
    pickIndex1990: dialogs.pickIndex1990,
    pickFolder: dialogs.pickFolder,
    recycleOneDriveFile: isWindows ? (file) => desktop.shell.trashItem(file) : undefined,
    privateOneDriveRoots: privateEdition && isWindows ? oneDriveFolders() : undefined,
    windowsMusicPath1980: userFolder(desktop.app, "music") ?? "",
    preparedRoutesPath: join(shipped, "private-path-index1970.json"),
    seedPath: privateEdition ? join(shipped, "private-music-seed-1500.json") : undefined,
    languageRulesPath: privateEdition ? join(shipped, "private-language-rules-1501.json") : undefined,
    emit,
  });
}

/** A broken setup must not keep the program from starting. */
async function readPrivateSources(
  factories: ServiceFactories,
  programDirectory: string,
): Promise<PreparedSources | undefined> {
  try {
    return await factories.privateSources?.(programDirectory);
  } catch {
    console.error("private_sources_invalid");
    return undefined;
  }
}
