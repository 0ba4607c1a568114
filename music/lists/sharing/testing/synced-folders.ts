/** Plays a sync client for tests: it carries one file between the folders of several computers, through its server. */
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { LIST_FILE_NAME } from "../shared-paths";

export interface SyncedFolder {
  readonly path: string;
  /** Sends what changed here, or brings what the server has. Of two changes the server keeps the first. */
  carry(): void;
}

export function createSyncedFolders(paths: readonly string[]): SyncedFolder[] {
  let stored = "";
  return paths.map((path) => {
    const file = join(path, LIST_FILE_NAME);
    let known = "";
    return {
      path,
      carry() {
        const own = existsSync(file) ? readFileSync(file, "utf8") : "";
        if (own !== known && known === stored) stored = own;
        else if (stored === "") rmSync(file, { force: true });
        else if (own !== stored) writeFileSync(file, stored);
        known = stored;
      },
    };
  });
}
