/** Takes over a music index that the user picks. Its recordings enter the catalogue at the next start. */
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { renameOver } from "../../host/files/atomic-write";
import { dataNames } from "../../shared/data-names";
import { CodedError } from "../../shared/errors";
import { checkRequest1970, requestSignal1970 } from "../lanes";
import type { Library, MusicHandlers } from "../library";
import { absolute, keyPath } from "../paths";
import type { ChangeDevice } from "./changes";
import type { SourceState } from "./state";
import { requireValidRoot } from "./switches";

const STAGING = ".diz-index-import-";

export function createIndexRequest(
  library: Library,
  state: SourceState,
  changeDevice: ChangeDevice,
): MusicHandlers<"importIndex1990"> {
  const { device } = library;
  const { dataPath, pickIndex1990 } = library.options;

  return {
    async importIndex1990() {
      const { stageImport6800 } = library.extensions;
      if (!pickIndex1990 || !stageImport6800 || state.isImportingIndex) {
        throw new CodedError("busy", "Indexauswahl läuft bereits");
      }
      state.isImportingIndex = true;
      let staging: string | undefined;
      try {
        const picked = await pickIndex1990();
        if (!picked) return { cancelled: true };
        const folder = picked.root ? absolute(picked.root) : null;
        if (folder) requireValidRoot(library, folder);
        // A program that was ended in the middle of this left its copy behind.
        for (const name of await readdir(dataPath)) {
          if (name.startsWith(STAGING)) await rm(join(dataPath, name), { recursive: true, force: true });
        }
        staging = await mkdtemp(join(dataPath, STAGING));
        const converted = join(staging, dataNames.preparedIndex);
        const report = await stageImport6800(staging, picked.file, requestSignal1970());
        checkRequest1970();
        if (folder) device.approved.add(keyPath(folder));
        await changeDevice(
          () => ({ settings: { ...device.settings, indexed1990Root: folder } }),
          () => renameOver(converted, join(dataPath, dataNames.preparedIndex)),
        );
        return report;
      } finally {
        state.isImportingIndex = false;
        if (staging) await rm(staging, { recursive: true, force: true }).catch(() => undefined);
      }
    },
  };
}
