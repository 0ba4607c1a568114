import { CodedError } from "../../shared/errors";
import type { Library, MusicHandlers } from "../library";
import { absolute } from "../paths";

/** Switches the sync of lists on and off, and runs it between the user's other changes of lists. */
export function createListSyncRequest(library: Library): MusicHandlers<"oneDriveListSync"> {
  const { listTasks, options } = library;

  async function enable(): Promise<void> {
    if (!options.pickFolder) throw new CodedError("unavailable", "Native music folder picker unavailable");
    const picked = await options.pickFolder("listSync");
    if (!picked || library.closed) return;
    const folder = absolute(picked);
    await listTasks.run(() => library.extensions.listSync.enable(folder));
  }

  return {
    async oneDriveListSync({ operation }) {
      const { listSync } = library.extensions;
      if (operation === "enable") await enable();
      else if (operation === "sync") await listTasks.run(listSync.flush);
      else if (operation === "disable") await listTasks.run(listSync.disable);
      // At a start the lists may still be on their way.
      else if (operation === "status") await listTasks.settled();
      else throw new CodedError("invalid", "Unknown list sync operation");
      return listSync.status();
    },
  };
}
