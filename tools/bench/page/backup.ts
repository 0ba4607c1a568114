/** Runs in the program's page, on its own store. */
import type { MediaRecord } from "../../../ui/collection/rules/record";
import { createJsonParser } from "../../../ui/shell/base/large-json";
import { normalizePreferences } from "../../../ui/shell/preferences/preferences";
import { buildBackup, writeBackupText } from "../../../ui/shell/store/build-backup";
import { createPageStore } from "../../../ui/shell/store/page-store";
import { applyRestore, previewRestore, type RestorePreview } from "../../../ui/shell/store/restore";

export interface LongTask {
  what: string;
  milliseconds: number;
  /** The longest time in which the window could neither draw nor take a key; 0 when it is too short to notice. */
  pause: number;
}

/** Saves the stored collection, changes half of it, and restores all. */
export async function measureBackup(): Promise<LongTask[]> {
  const tasks: LongTask[] = [];
  async function measure<Result>(what: string, work: () => Promise<Result>): Promise<Result> {
    const pauses = [0];
    const observer = new PerformanceObserver((list) => {
      pauses.push(...list.getEntries().map(({ duration }) => duration));
    });
    observer.observe({ type: "longtask" });
    const start = performance.now();
    const result = await work();
    const milliseconds = performance.now() - start;
    await new Promise((resolve) => setTimeout(resolve, 100));
    observer.disconnect();
    tasks.push({ what, milliseconds, pause: Math.max(...pauses) });
    return result;
  }

  const preferences = normalizePreferences({});
  const parseJson = createJsonParser();
  const store = createPageStore();
  const items = await store.loadCollection();
  const text = await measure("making the text of a backup", async () =>
    writeBackupText(await buildBackup(store, items, preferences), parseJson),
  );
  const changed = items.map((record, index): MediaRecord => (index % 2 ? record : { ...record, year: "" }));
  await store.saveCollection(changed, { replaces: items });
  const preview = await measure<RestorePreview>("reading a backup and planning its restore", async () =>
    previewRestore(store, await parseJson(text), undefined, preferences),
  );
  await measure("restoring it", () => applyRestore(store, preview, preferences, () => true));
  return tasks;
}
