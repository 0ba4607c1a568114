/** Runs the data backup in a process of its own, so that the program answers meanwhile. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { BACKUP_STATUS_FILE } from "../install/data-backup";
import { clearWorkFolders } from "../install/work-folder";
import { ABORTED } from "../shared/errors";
import { openLocalData } from "./data/data-folder";
import type { ServiceFactories } from "./services";

type StartDataBackup = NonNullable<ServiceFactories["dataBackup"]>;

const MOST_OUTPUT = 8192;
/**
 * Matches whole lines only: of "12 %\n3" it takes the 12, and the 3 waits in the output for the
 * rest of its line.
 */
const PROGRESS_LINE = /^(\d+) %\n/gm;

/**
 * The set belongs to the returned function, so only calls of that same function exclude each
 * other.
 */
export function createDataBackup(): StartDataBackup {
  /** Program folders whose data is being copied. */
  const running = new Set<string>();

  return async function startDataBackup({
    programDirectory,
    destination,
    scriptCommand,
    signal,
    onProgress,
  }) {
    if (running.has(programDirectory)) throw new Error("Eine Datensicherung läuft bereits.");
    // Stands before the folder is noted as running: if it throws, there is nothing to release.
    const { userDataPath } = openLocalData(programDirectory);
    running.add(programDirectory);
    try {
      const { command, args, env } = scriptCommand(join(import.meta.dirname, "data-backup.js"));
      await run(command, [...args, programDirectory, destination], { env, signal, onProgress });
    } catch (error) {
      // A killed process can't clear up after itself, so it is done here, and the error of the
      // kill gives way to ABORTED.
      if (!signal?.aborted) throw error;
      // It may have ended before it made its folder.
      await clearWorkFolders(destination).catch(() => undefined);
      throw new Error(ABORTED);
    } finally {
      running.delete(programDirectory);
    }
    return readStatus(join(userDataPath, BACKUP_STATUS_FILE));
  };
}

interface RunOptions extends Pick<Parameters<StartDataBackup>[0], "signal" | "onProgress"> {
  env: Record<string, string>;
}

/** Settles when the process has ended; its output tells why it failed. */
async function run(command: string, args: string[], { env, signal, onProgress }: RunOptions): Promise<void> {
  const backup = spawn(command, args, {
    env: { ...process.env, ...env },
    stdio: ["ignore", "pipe", "ignore"],
    windowsHide: true,
  });
  const stop = () => backup.kill("SIGKILL");
  signal?.addEventListener("abort", stop, { once: true });
  // A signal aborted before the listener was added sends no event any more.
  if (signal?.aborted) stop();
  let output = "";
  backup.stdout.setEncoding("utf8").on("data", (text: string) => {
    // Progress lines are taken out below and so don't use up the limit. The last chunk is added
    // whole and may pass it.
    if (output.length < MOST_OUTPUT) output += text;
    output = output.replace(PROGRESS_LINE, (_, percent) => {
      onProgress?.(Number(percent));
      return "";
    });
  });
  // Unlike "exit", "close" comes after all output has been read. A command that can't be started
  // emits "error", which makes once reject.
  const [code] = await once(backup, "close");
  if (code !== 0) {
    throw new Error(output.trim() || "Die Datensicherung konnte nicht abgeschlossen werden.");
  }
}

function readStatus(file: string): { path: string; time: string } {
  try {
    const status = JSON.parse(readFileSync(file, "utf8"));
    // A status of null throws here and ends in the same error as an unreadable file.
    if (status.path) return status;
  } catch {
    // The same as a status without a path.
  }
  throw new Error("Die fertige Datensicherung konnte nicht bestätigt werden.");
}
