/**
 * Turns a proven program into an installed one: a new program folder, an update or repair of one, or a saved state of
 * it. Only files that differ are replaced, and wherever the work breaks off, the old program or the new one is whole.
 */
import { constants, existsSync, lstatSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { copyFile } from "node:fs/promises";
import { dirname, isAbsolute, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import {
  DATA_LAYOUT,
  DATA_MARKER_FILE,
  dataPaths,
  openLocalData,
  readDataMarker,
  samePath,
} from "../../host/data/data-folder";
import { type DataSelection, legacyPointer, legacyPrograms, selectData } from "../../host/data/earlier-data";
import { prepareDirectData } from "../../host/data/prepare-data";
import { writeNewFile } from "../../host/files/atomic-write";
import { pathInside, plainPath1501 } from "../../host/files/plain-path";
import { isWholeNumber } from "../../shared/checks";
import { dataBackup } from "../data-backup";
import { fileRow1501 } from "../file-proof";
import { PACKAGE_FOLDER } from "../package-paths";
import { acquireGuard, UPDATE_GUARD_FILE, type UpdateGuard } from "../update-guard";
import { assertInstallOrder1501, compareVersions } from "../versions";
import { createWorkFolder, removeFolder } from "../work-folder";
import { commitFiles, commitWhole } from "./commit";
import { prepareHistory } from "./prepare-history";
import { preparePrivate } from "./private-edition";
import { EXECUTABLE, sourceFiles } from "./program-files";
import { HISTORY_INDEX, type IncomingProgram } from "./program-history3000";
import { isOwnRelease, METADATA_FILE, type ProgramRelease } from "./program-identity";
import { pending } from "./program-transaction3000";

/** What older builds kept in their host folder and this one has no use for. */
const OLD_FILE = /^(Startauswahl|version-switch110|music-history1601)\.[a-z]+$/;

/** Who opens the program while it is updated sees a box for some seconds. That must not end the update. */
export const CLOSING_MS = 60_000;
const LOOK_MS = 500;

export interface EarlierPlaces {
  /** The user's profile folder of versions that had no data folder. */
  readonly legacyProfile?: string;
  /** The user's folder in which an old launcher noted its programs. */
  readonly localProfile?: string;
  readonly candidates: readonly string[];
}

interface InstallOptions extends EarlierPlaces {
  /** Where the guard goes while the target has no data of the current layout. */
  readonly guardFolder?: string;
  /** A guard that the caller took already, and releases. */
  readonly heldGuard?: UpdateGuard;
  readonly privateEdition?: boolean;
  /** Whether a saved state is put back: files that it doesn't have go. */
  readonly historyRestore?: boolean;
}

export interface InstallServices {
  /** Proves that a folder with files in it is an installation that may become the incoming program. */
  validateTarget(target: string): Promise<unknown>;
  /** The running programs of an installation. */
  runningPaths(target: string): Promise<readonly string[]>;
  /** Brings an owner's prepared tags and covers into a data folder. */
  installPrivateMusic?(dataPath: string): Promise<void>;
}

export interface InstallResult {
  readonly installed: true;
  readonly updated: boolean;
  readonly version: string;
  readonly target: string;
  readonly files: number;
  readonly backup: string | null;
}

/** The description of the program in a folder; nothing when there is none. */
export function readProgram(folder: string): ProgramRelease | undefined {
  try {
    const program = plainPath1501(join(folder, EXECUTABLE), folder);
    const release: unknown = JSON.parse(
      readFileSync(plainPath1501(join(folder, METADATA_FILE), folder), "utf8"),
    );
    return lstatSync(program).isFile() && isOwnRelease(release)
      ? (release as unknown as ProgramRelease)
      : undefined;
  } catch {
    return undefined;
  }
}

function hasCurrentData(target: string): boolean {
  const { dataPath } = dataPaths(target);
  return existsSync(join(dataPath, DATA_MARKER_FILE)) && readDataMarker(dataPath).layout === DATA_LAYOUT;
}

/** The folders that may hold an earlier installation or its data. */
function candidateFolders(target: string, places: EarlierPlaces): string[] {
  if (hasCurrentData(target) && readProgram(target)) return [target];
  const pointed = legacyPointer(places.legacyProfile);
  const folders = [
    ...(pointed ? [dirname(pointed)] : []),
    target,
    ...legacyPrograms(places.localProfile),
    ...places.candidates,
  ];
  return folders.filter(
    (folder, place) => isAbsolute(folder) && folders.findIndex((other) => samePath(folder, other)) === place,
  );
}

/** The folder of an existing installation, or an empty text. */
export function detectInstall(registered: string, places: EarlierPlaces): string {
  const known = registered ? readProgram(registered) : undefined;
  if (known && isWholeNumber(known.versionCode, 60)) return registered;
  const pointed = legacyPointer(places.legacyProfile);
  const folders = [
    ...(pointed ? [dirname(pointed)] : []),
    ...places.candidates,
    ...legacyPrograms(places.localProfile),
  ];
  return folders.find(readProgram) ?? "";
}

/** Windows takes letters for the same in either case, and so does its way from one path to another. */
function contains(folder: string, path: string): boolean {
  return pathInside(folder, path) !== undefined;
}

export async function installDirect(
  incoming: IncomingProgram,
  target: string,
  options: InstallOptions,
  services: InstallServices,
): Promise<InstallResult> {
  const parent = dirname(target);
  mkdirSync(parent, { recursive: true });
  plainPath1501(parent);
  if (lstatSync(target, { throwIfNoEntry: false })?.isDirectory() === false) {
    throw new Error("Bitte einen regulären Klangfach-Ordner wählen.");
  }
  const isNew = !existsSync(target) || readdirSync(target).length === 0;
  if (!isNew) await services.validateTarget(target);

  const { legacyProfile, guardFolder, heldGuard } = options;
  const folders = candidateFolders(target, options);
  const data = selectData(target, legacyProfile, folders);
  const programs = folders.flatMap((folder) => {
    const release = readProgram(folder);
    return release ? [{ folder, release }] : [];
  });
  requireOrder(incoming.meta, target, programs);
  requireOwnFolder(incoming.payload, target, data.source, legacyProfile, programs);

  const guarded = data.current ? dataPaths(target).userDataPath : (guardFolder ?? legacyProfile ?? "");
  const guard = heldGuard ?? acquireGuard(guarded);
  let stage: string | undefined;
  try {
    const requireClosed = async (patience = CLOSING_MS) => {
      const deadline = performance.now() + patience;
      for (const { folder } of programs) {
        while ((await services.runningPaths(folder)).length > 0) {
          if (performance.now() >= deadline) {
            throw new Error("Bitte alle laufenden Klangfach-Fenster schließen und das Setup erneut starten.");
          }
          await pause(LOOK_MS);
        }
      }
    };
    // A program that was open before is left to its user, who sits in front of the set-up program.
    await requireClosed(heldGuard ? CLOSING_MS : 0);
    stage = createWorkFolder(parent, ".diz-install-");
    return await installStaged({
      incoming,
      target,
      options,
      services,
      isNew,
      data,
      programs,
      requireClosed,
      stage,
    });
  } finally {
    if (stage) removeFolder(stage);
    if (!heldGuard) guard.release();
  }
}

interface StagedInstall {
  readonly incoming: IncomingProgram;
  readonly target: string;
  readonly options: InstallOptions;
  readonly services: InstallServices;
  readonly isNew: boolean;
  readonly data: DataSelection;
  readonly programs: readonly InstalledProgram[];
  readonly stage: string;
  requireClosed(): Promise<void>;
}

async function installStaged(install: StagedInstall): Promise<InstallResult> {
  const { incoming, target, options, services, isNew, data, programs, stage, requireClosed } = install;
  const { legacyProfile, privateEdition = false, historyRestore = false } = options;
  const installed = programs.find(({ folder }) => samePath(folder, target))?.release;

  const fileSet = await stageProgram(incoming, stage);
  const addToSet = async (path: string) => {
    fileSet.set(path, (await fileRow1501(join(stage, path))).sha256);
  };
  const owner = programs.find(({ release }) => release.edition === "private")?.folder;
  for (const path of await preparePrivate(owner, stage, privateEdition)) await addToSet(path);
  if (!data.current) {
    const source = data.source;
    prepareDirectData({ target, stage, ...(source && { source }), ...(legacyProfile && { legacyProfile }) });
  }
  await requireClosed();
  await services.installPrivateMusic?.(dataPaths(data.current ? target : stage).dataPath);

  const origin = incoming.manifestSHA256 ?? incoming.historyEntry?.manifest.originManifestSHA256 ?? null;
  const history = await prepareHistory(isNew ? stage : target, stage, incoming.meta, origin);
  try {
    if (history.changed) {
      mkdirSync(dirname(join(stage, history.relative)), { recursive: true });
      writeNewFile(join(stage, history.relative), history.bytes);
      await addToSet(history.relative);
    }
    const backups = `${target}-Datensicherungen`;
    let backup: string | null = null;
    if (data.current) {
      const losesData = historyRestore && installed && hasOlderEngine(installed, incoming.meta);
      if (losesData) backup = await dataBackup(dataPaths(target).dataPath, backups);
    } else if (data.source !== undefined || holdsData(legacyProfile)) {
      backup = await dataBackup(dataPaths(stage).dataPath, backups);
    }

    const isOlder = installed !== undefined && incoming.meta.versionCode < installed.versionCode;
    const paths = isNew
      ? [...fileSet.keys()]
      : await changedFiles(target, fileSet, historyRestore || isOlder, historyRestore);
    await requireClosed();
    const finalCheck = async () => {
      openLocalData(target, { checkGuard: false });
      for (const [path, sha256] of fileSet) {
        if ((await fileRow1501(join(target, path))).sha256 === sha256) continue;
        throw new Error(`Abschlussprüfung fehlgeschlagen: ${path}`);
      }
    };
    // What the new data leave out of the earlier ones, as playlists, stays in their backup.
    const earlierData = data.current ? undefined : join(backup ?? backups, "Daten-vorher");
    await (isNew ? commitWhole : commitFiles)({
      target,
      stage,
      paths,
      finalCheck,
      ...(earlierData && { earlierData }),
    });
    history.commit();
    const { version } = incoming.meta;
    return { installed: true, updated: !isNew, version, target, files: fileSet.size, backup };
  } finally {
    // What an unfinished way back needs stays until it is gone to its end.
    if (!pending(target)) history.cleanup();
  }
}

interface InstalledProgram {
  readonly folder: string;
  readonly release: ProgramRelease;
}

/** No other installation on the computer may be newer; the target's own order was looked at with the rest of it. */
function requireOrder(incoming: ProgramRelease, target: string, programs: readonly InstalledProgram[]): void {
  for (const { folder, release } of programs) {
    const isOther = !samePath(folder, target) && isWholeNumber(release.versionCode, 0);
    if (isOther) assertInstallOrder1501(release, incoming);
  }
}

function requireOwnFolder(
  payload: string,
  target: string,
  source: string | undefined,
  legacyProfile: string | undefined,
  programs: readonly InstalledProgram[],
): void {
  const others = programs.map(({ folder }) => folder).filter((folder) => !samePath(folder, target));
  const foreign = [payload, ...(legacyProfile ? [legacyProfile] : []), ...others];
  const liesInData = source !== undefined && contains(source, target);
  if (liesInData || foreign.some((folder) => contains(folder, target) || contains(target, folder))) {
    throw new Error("Bitte einen eigenen Klangfach-Programmordner wählen.");
  }
}

/** Copies and proves the incoming files. Answers what each file must hold once it is installed. */
async function stageProgram({ meta, payload }: IncomingProgram, stage: string): Promise<Map<string, string>> {
  const fileSet = new Map<string, string>();
  for (const [name, { sha256 }] of Object.entries(meta.files)) {
    const path = name.slice(PACKAGE_FOLDER.length);
    const copy = join(stage, path);
    mkdirSync(dirname(copy), { recursive: true });
    await copyFile(plainPath1501(join(payload, path), payload), copy, constants.COPYFILE_EXCL);
    if ((await fileRow1501(copy)).sha256 !== sha256) throw new Error(`Kopierprüfung fehlgeschlagen: ${path}`);
    fileSet.set(path, sha256);
  }
  return fileSet;
}

/** Whether a profile of earlier versions holds anything but this installation's own guard. */
function holdsData(legacyProfile: string | undefined): boolean {
  if (!legacyProfile || !existsSync(legacyProfile)) return false;
  return readdirSync(legacyProfile).some((name) => name !== UPDATE_GUARD_FILE);
}

/** An older browser engine may throw away what a newer one stored, and the collection lies there. */
function hasOlderEngine(installed: ProgramRelease, incoming: ProgramRelease): boolean {
  try {
    return compareVersions(installed.electron, incoming.electron) > 0;
  } catch {
    return installed.electron !== incoming.electron;
  }
}

/** The program files to replace or remove, the program itself and the list of its states last. */
async function changedFiles(
  target: string,
  fileSet: ReadonlyMap<string, string>,
  removesOthers: boolean,
  isRestore: boolean,
): Promise<string[]> {
  const paths: string[] = [];
  for (const [path, sha256] of fileSet) {
    const file = join(target, path);
    const isFile = lstatSync(file, { throwIfNoEntry: false })?.isFile();
    if (!isFile || (await fileRow1501(file)).sha256 !== sha256) paths.push(path);
  }
  if (removesOthers) paths.push(...sourceFiles(target).filter((path) => !fileSet.has(path)));
  if (!isRestore) {
    const old = readdirSync(join(target, "resources/app")).filter((name) => OLD_FILE.test(name));
    paths.push(...old.map((name) => `resources/app/${name}`).filter((path) => !fileSet.has(path)));
  }
  const last = [EXECUTABLE, HISTORY_INDEX];
  return [...new Set(paths)].sort((a, b) => last.indexOf(a) - last.indexOf(b));
}
