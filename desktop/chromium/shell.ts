import { spawn } from "node:child_process";
import { access } from "node:fs/promises";
import { homedir } from "node:os";
import { resolve } from "node:path";
import type { Desktop } from "../desktop";
import { moveToTrash } from "./trash";

/** A viewer may run as long as the person looks at the file; a failure shows at once. */
const OPENED_AFTER_MS = 3000;

export function createShell(environment: NodeJS.ProcessEnv = process.env): Desktop["shell"] {
  return {
    async openExternal(url) {
      await openWithDesktop(new URL(url).href, environment);
    },
    async openPath(path) {
      try {
        await access(path);
        await openWithDesktop(resolve(path), environment);
        return "";
      } catch (error) {
        return error instanceof Error ? error.message : "Failed to open path";
      }
    },
    trashItem: (path) => moveToTrash(path, { home: environment.HOME || homedir(), environment }),
    readShortcutLink() {
      throw new Error("Shortcuts exist on Windows only");
    },
    writeShortcutLink: () => false,
  };
}

/** Hands an address or an absolute path to the program that the person's desktop has for it. */
function openWithDesktop(target: string, environment: NodeJS.ProcessEnv): Promise<void> {
  return new Promise((resolve, reject) => {
    const opener = spawn("xdg-open", [target], { detached: true, stdio: "ignore", env: environment });
    opener.unref();
    const opened = setTimeout(resolve, OPENED_AFTER_MS);
    opener.on("error", (error) => {
      clearTimeout(opened);
      reject(error);
    });
    opener.on("exit", (code) => {
      clearTimeout(opened);
      if (code === 0) resolve();
      else reject(new Error(`No program could open ${target}`));
    });
  });
}
