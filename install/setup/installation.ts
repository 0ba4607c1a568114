/** What the installer's modes share: installing a package, and bringing an interrupted installation to its end. */
import { execFile } from "node:child_process";
import { existsSync, lstatSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { dataPaths, samePath } from "../../host/data/data-folder";
import { legacyPointer } from "../../host/data/earlier-data";
import { pathInside, plainPath1501 } from "../../host/files/plain-path";
import { sha256Hex } from "../../host/files/sha256";
import { isWholeNumber } from "../../shared/checks";
import { errorCode, errorMessage } from "../../shared/errors";
import { PROCESS_GUARD } from "../package-contract";
import type { UpdateGuard } from "../update-guard";
import { versionParts } from "../versions";
import { restoreIdentity } from "./damaged-program";
import {
  type EarlierPlaces,
  type InstallResult,
  type InstallServices,
  installDirect,
  readProgram,
} from "./direct-install";
import { undoInterruptedUpdate } from "./interrupted-update";
import { validatePackage } from "./package-check";
import { EXECUTABLE, isInstalledFile } from "./program-files";
import { historicalOrder } from "./program-history3000";
import {
  declaredEdition,
  isOwnRelease,
  MAIN_MODULE,
  METADATA_FILE,
  type ProgramRelease,
} from "./program-identity";
import { LOST, pending } from "./program-transaction3000";

/** The release that this installer belongs to. */
export function ownRelease(): ProgramRelease {
  return JSON.parse(readFileSync(join(import.meta.dirname, "build-edition.json"), "utf8"));
}

/** A path of a program folder that names one of its program files, with no link on the way. */
function safeFile(root: string, path: string): string {
  if (!isInstalledFile(path)) throw new Error(`Unzulässige Programmdatei im Update: ${path}`);
  const parts = path.split("/");
  for (let length = 1; length <= parts.length; length++) {
    const status = lstatSync(join(root, ...parts.slice(0, length)), { throwIfNoEntry: false });
    if (status?.isSymbolicLink()) throw new Error(`Verknüpfung im Programmdateipfad: ${path}`);
  }
  return join(root, path);
}

/** Proves that a folder with files in it is an installation that may become the incoming program. */
export async function validateTarget(
  folder: string,
  payload: string,
  incoming: ProgramRelease,
): Promise<ProgramRelease> {
  const target = resolve(folder);
  plainPath1501(target);
  if (!lstatSync(target).isDirectory()) {
    throw new Error(`Verknüpfter oder ungültiger Updateordner: ${target}`);
  }
  if (pathInside(target, payload) !== undefined || pathInside(payload, target) !== undefined) {
    throw new Error(
      "Bitte den bisherigen installierten Klangfach-Ordner wählen, nicht die Programmdateien dieses Updates.",
    );
  }
  const files = [EXECUTABLE, METADATA_FILE].map((path) => safeFile(target, path));
  if (!files.every((file) => lstatSync(file, { throwIfNoEntry: false })?.isFile())) {
    throw new Error("Hier wurde kein vorhandenes Klangfach gefunden.");
  }
  const release: unknown = JSON.parse(readFileSync(join(target, METADATA_FILE), "utf8"));
  const mainFile = safeFile(target, MAIN_MODULE);
  const mainModule = existsSync(mainFile) ? readFileSync(mainFile, "utf8") : "";
  if (!isOwnRelease(release) || declaredEdition(mainModule) !== release.edition) {
    throw new Error("Die vorhandene Klangfach-Ausgabe konnte nicht eindeutig geprüft werden.");
  }
  versionParts(release.version);
  const installed = release as unknown as ProgramRelease;
  if (isWholeNumber(installed.versionCode, 0)) await historicalOrder(target, installed, incoming);
  return installed;
}

const GUARD_WAIT_MS = 15_000;
const RUNS = 10;

/** The program of a folder, if it runs. Asked of the process guard that lies in a package or a copy of the program. */
export async function runningPaths(target: string, base: string): Promise<string[]> {
  if (process.platform !== "win32") return [];
  const program = join(target, EXECUTABLE);
  const guard = plainPath1501(join(base, PROCESS_GUARD), base);
  return new Promise((answer, fail) => {
    execFile(guard, [program], { timeout: GUARD_WAIT_MS, windowsHide: true }, (error, _, output) => {
      if (!error) answer([]);
      else if (error.code === RUNS) answer([program]);
      else {
        const reason = (output || errorMessage(error)).slice(0, 1000);
        fail(new Error(`Der Programmstatus konnte nicht sicher geprüft werden. ${reason}`));
      }
    });
  });
}

/** Undoes an interrupted replacement of program files; answers whether there was one. */
export async function recoverPending3000(
  target: string,
  base: string,
  heldGuard?: UpdateGuard,
): Promise<boolean> {
  if (!pending(target)) return false;
  if ((await runningPaths(target, base)).length > 0) {
    throw new Error(
      "Bitte Klangfach schließen, damit die unterbrochene Programmaktualisierung wiederhergestellt werden kann.",
    );
  }
  await undoInterruptedUpdate(target, heldGuard);
  return true;
}

/** The same for whoever brings a whole program along: that one also mends what can't be undone any more. */
export async function undoIfPossible(target: string, base: string, heldGuard?: UpdateGuard): Promise<void> {
  try {
    await recoverPending3000(target, base, heldGuard);
  } catch (error) {
    if (errorCode(error) !== LOST) throw error;
  }
}

interface SetupOptions extends Pick<InstallServices, "installPrivateMusic"> {
  readonly candidates?: readonly string[];
  readonly privateEdition?: boolean;
  /** A public set-up, which takes over nobody's private collection. */
  readonly demoOnly?: boolean;
  readonly heldGuard?: UpdateGuard;
}

/** Where an installation looks for the data of earlier versions. */
export function legacyPaths(
  { candidates = [], demoOnly = false }: SetupOptions,
  target: string,
  installed: ProgramRelease | undefined,
): EarlierPlaces & { guardFolder?: string } {
  const { APPDATA: roaming, LOCALAPPDATA: local } = process.env;
  const isPublic = installed?.edition === "demo" || (demoOnly && installed?.edition !== "private");
  if (!isPublic) {
    return {
      legacyProfile: join(roaming || tmpdir(), "Klangfach"),
      ...(local && { localProfile: local }),
      candidates,
    };
  }
  const profiles = [
    ...(local ? [join(local, "Velquor-Software", "Klangfach-Demo45-Profil")] : []),
    ...(roaming ? [join(roaming, "Klangfach")] : []),
  ];
  const pointsHere = (profile: string) => {
    try {
      const data = legacyPointer(profile);
      return data !== undefined && samePath(data, dataPaths(target).dataPath);
    } catch {
      return false;
    }
  };
  const legacyProfile = installed && profiles.find(pointsHere);
  const key = process.platform === "win32" ? resolve(target).toLowerCase() : resolve(target);
  const guardFolder = join(tmpdir(), "DIZ-Setup-Guards", sha256Hex(key));
  return { candidates: [], guardFolder, ...(legacyProfile && { legacyProfile }) };
}

/** Installs a package: into a new folder, or over an installation. */
export async function install(
  base: string,
  folder: string,
  manifestSHA256: string,
  options: SetupOptions = {},
): Promise<InstallResult> {
  const own = ownRelease();
  const { manifest, payload } = await validatePackage(base, manifestSHA256, own);
  const target = resolve(folder);
  await undoIfPossible(target, base, options.heldGuard);
  await restoreIdentity(target, payload, options.heldGuard);
  // These files may have been all that stood in its way.
  await undoIfPossible(target, base, options.heldGuard);
  const { heldGuard, installPrivateMusic, privateEdition = false } = options;
  const places = legacyPaths(options, target, readProgram(target));
  return installDirect(
    { meta: { ...own, files: manifest.files }, payload, manifestSHA256 },
    target,
    { ...places, privateEdition, ...(heldGuard && { heldGuard }) },
    {
      validateTarget: (path) => validateTarget(path, payload, own),
      runningPaths: (path) => runningPaths(path, base),
      ...(installPrivateMusic && { installPrivateMusic }),
    },
  );
}
