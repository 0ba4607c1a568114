/** Tells the page where the data lies, and keeps the folders that backups and exports are saved in. */
import { constants, readFileSync } from "node:fs";
import { access, stat } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { createSerialQueue, waitWithin } from "../shared/async";
import { settingsNames } from "../shared/data-names";
import { atomicWrite } from "./files/atomic-write";
import type { DataPaths } from "./services";

type FolderKind = "backup" | "export";
type OutputFolders = Record<FolderKind, string>;

interface PathsOptions {
  dataPath: string;
  userDataPath: string;
  documentsPath: string;
  /** Lets the user pick a folder. */
  pickFolder: (kind: FolderKind) => Promise<string | undefined>;
  /** Copies the data folder into a new folder below the destination. */
  saveDataBackup?:
    | ((
        destination: string,
        progress: { signal: AbortSignal; onProgress(percent: number): void },
      ) => Promise<{ path: string; time: string }>)
    | undefined;
  /** Fails for a folder that can't be used; a lost network drive may never answer. */
  probeFolder?: (folder: string) => Promise<void>;
}

const PROBE_MILLISECONDS = 4000;

export function createPaths1950({
  dataPath,
  userDataPath,
  documentsPath,
  pickFolder,
  saveDataBackup,
  probeFolder = requireUsableFolder,
}: PathsOptions): DataPaths {
  const settingsFile = join(userDataPath, settingsNames.outputPaths);
  const saving = createSerialQueue();
  const probes = new Map<string, Promise<void>>();
  const stored = readOutputFolders(settingsFile);
  let configured: OutputFolders = { backup: documentsPath, export: documentsPath, ...stored };
  /** The page can't name folders of its own: only these, and what the user picks in a dialog. */
  const approved = new Set<unknown>([documentsPath, ...Object.values(stored)]);

  let running: { stop: AbortController; percent: number } | undefined;

  /** The configured folders with the given ones in their place. */
  function withChanges(fields: Record<string, unknown>): OutputFolders {
    const folders = { ...configured };
    for (const kind of ["backup", "export"] as const) {
      const folder = fields[kind];
      if (folder === undefined) continue;
      if (!approved.has(folder)) throw new Error("Choose the output folder first");
      folders[kind] = folder as string;
    }
    return folders;
  }

  async function choose(kind: unknown): Promise<{ path: string } | { cancelled: true }> {
    if (kind !== "backup" && kind !== "export") throw new Error("Invalid output folder");
    const path = await pickFolder(kind);
    if (!path) return { cancelled: true };
    if (!isAbsolute(path)) throw new Error("Invalid output folder");
    approved.add(path);
    return { path };
  }

  async function save(fields: Record<string, unknown>): Promise<void> {
    const folders = withChanges(fields);
    await atomicWrite(settingsFile, `${JSON.stringify(folders)}\n`);
    configured = folders;
  }

  async function check(fields: Record<string, unknown>): Promise<Record<"dataPath" | FolderKind, boolean>> {
    const folders = withChanges(fields);
    const [data, backup, exports] = await Promise.all([
      isAvailable(dataPath),
      isAvailable(folders.backup),
      isAvailable(folders.export),
    ]);
    return { dataPath: data, backup, export: exports };
  }

  function isAvailable(folder: string): Promise<boolean> {
    const timeout = { milliseconds: PROBE_MILLISECONDS, error: () => new Error("No answer") };
    return waitWithin(() => probeOnce(folder), { timeout }).then(
      () => true,
      () => false,
    );
  }

  /** Each unanswered probe holds one of the few threads that all file access shares, so there is one a folder. */
  function probeOnce(folder: string): Promise<void> {
    const running = probes.get(folder) ?? probeFolder(folder).finally(() => probes.delete(folder));
    probes.set(folder, running);
    return running;
  }

  async function backUpData(): Promise<{ path: string; time: string } | { cancelled: true }> {
    if (!saveDataBackup) throw new Error("Datensicherung ist nicht verfügbar.");
    const folder = await pickFolder("backup");
    if (!folder) return { cancelled: true };
    const stop = new AbortController();
    const backup = { stop, percent: 0 };
    running = backup;
    try {
      return await saveDataBackup(join(folder, "Klangfach-Datensicherungen"), {
        signal: stop.signal,
        onProgress: (percent) => {
          backup.percent = percent;
        },
      });
    } catch (error) {
      if (stop.signal.aborted) return { cancelled: true };
      throw error;
    } finally {
      if (running === backup) running = undefined;
    }
  }

  return {
    outputFolder: (name = "") => (/sicherung|backup/i.test(name) ? configured.backup : configured.export),

    async request(request) {
      if (typeof request !== "object" || request === null) throw new Error("Invalid path request");
      const fields = request as Record<string, unknown>;
      switch (fields.action) {
        case "status":
          return { dataPath, ...configured };
        case "choose":
          return choose(fields.kind);
        case "save":
          await saving.run(() => save(fields));
          return { dataPath, ...configured };
        case "check":
          return { availability: await check(fields) };
        case "saveDataBackup":
          return backUpData();
        case "dataBackupProgress":
          return { percent: running?.percent };
        case "stopDataBackup":
          running?.stop.abort();
          return {};
        default:
          throw new Error("Unsupported path request");
      }
    },
  };
}

/** Only what is an absolute path; nothing from a file that can't be read. */
function readOutputFolders(settingsFile: string): Partial<OutputFolders> {
  try {
    const settings = JSON.parse(readFileSync(settingsFile, "utf8"));
    const folders: Partial<OutputFolders> = {};
    for (const kind of ["backup", "export"] as const) {
      const folder = settings[kind];
      if (typeof folder === "string" && isAbsolute(folder)) folders[kind] = folder;
    }
    return folders;
  } catch {
    return {};
  }
}

async function requireUsableFolder(folder: string): Promise<void> {
  await access(folder, constants.R_OK | constants.W_OK);
  if (!(await stat(folder)).isDirectory()) throw new Error("Not a folder");
}
