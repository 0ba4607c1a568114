/** Runs in the program's page, on its own store. */

import type { MediaRecord } from "../../../records/record";
import { normalizePreferences } from "../../../records/settings/preferences";
import { type LongText, textParts } from "../../../shared/long-text";
import { createBusyFlags } from "../../../ui/shell/base/busy-flags";
import { createFileTransfer } from "../../../ui/shell/base/file-transfer";
import { createJsonParser } from "../../../ui/shell/base/large-json";
import { buildBackup, writeBackupText } from "../../../ui/shell/store/build-backup";
import { createPageStore } from "../../../ui/shell/store/page-store";
import { applyRestore, previewRestore, type RestorePreview } from "../../../ui/shell/store/restore";
import { createStopwatch, type LongTask } from "./stopwatch";

/** Saves the stored collection to a file, changes half of it, opens the file and restores all. */
export async function measureBackup(): Promise<LongTask[]> {
  const { tasks, measure } = createStopwatch();
  const preferences = normalizePreferences({});
  const parseJson = createJsonParser();
  const store = createPageStore();
  const items = await store.loadCollection();
  const text = await measure("making the text of a backup", async () =>
    writeBackupText(await buildBackup(store, items, preferences)),
  );
  const files = createFileTransfer(createBusyFlags());
  await measure("handing it over as a file", () =>
    files.exportTextFile("Sicherung.json", text, "application/json"),
  );
  const { content } = await measure("opening the file", files.pickFileContent);
  if (!isSameText(content, text)) throw new Error("The file isn't what was saved");
  const changed = items.map((record, index): MediaRecord => (index % 2 ? record : { ...record, year: "" }));
  await store.saveCollection(changed, { replaces: items });
  const preview = await measure<RestorePreview>("reading a backup and planning its restore", async () =>
    previewRestore(store, await parseJson(content), undefined, preferences),
  );
  await measure("restoring it", () => applyRestore(store, preview, preferences, () => true));
  return tasks;
}

/** Joined, they would leave so much memory to clear away that the next figure showed it. */
function isSameText(one: LongText, other: LongText): boolean {
  const others = textParts(other)[Symbol.iterator]();
  let rest = "";
  for (const part of textParts(one)) {
    while (rest.length < part.length) {
      const { done, value } = others.next();
      if (done) return false;
      rest += value;
    }
    if (!rest.startsWith(part)) return false;
    rest = rest.slice(part.length);
  }
  return rest === "" && others.next().done === true;
}
