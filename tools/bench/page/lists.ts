/** Runs in the program's page, on made-up media. */
import { exportCsv } from "../../../documents/export/csv";
import { type ImportDecision, planImport, preparePlan } from "../../../documents/import/decide/plan";
import { markLocationConflicts } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { exportXlsx } from "../../../ui/lists/export/workbook";
import { createFileOpener } from "../../../ui/shell/base/import-file";
import { makeMedia } from "../media";
import { createStopwatch, type LongTask } from "./stopwatch";

/** As many songs as a large collection has: twelve for each medium. */
const MEDIA_WITH_SONGS = 8400;
const MEDIA = 20_000;

export async function measureLists(): Promise<LongTask[]> {
  const { tasks, measure } = createStopwatch();
  const media = markLocationConflicts(makeMedia(MEDIA));
  const some = media.slice(0, MEDIA_WITH_SONGS);
  await measure("100,000 songs as a text table", () => exportCsv(some, { includeTracks: true, lang: "de" }));
  const tooMany = { includeTracks: true, lang: "de" };
  await measure("refusing a workbook of 20,000 media with songs", () =>
    exportXlsx(media, tooMany).then(
      () => Promise.reject(new Error("It fitted.")),
      () => undefined,
    ),
  );
  await measure("a workbook of 4,000 media", () =>
    exportXlsx(media.slice(0, 4000), { includeTracks: false, lang: "de" }),
  );

  // Half of them is there already, a little different.
  const content = await exportCsv(media, { includeTracks: false, lang: "de" });
  const items = media.slice(0, MEDIA / 2).map((record): MediaRecord => ({ ...record, year: "" }));
  const { source, plan } = await measure("20,000 lines of a table read and planned", async () => {
    const file = await createFileOpener()({ name: "a.csv", content }, new AbortController().signal, () => {});
    await preparePlan(items, file.source);
    const first = planImport(items, file.source);
    file.close();
    return { source: file.source, plan: first };
  });
  const add: ImportDecision = { action: "skip" };
  await measure("planning anew after a decision", async () => {
    planImport(items, source, new Map([[plan.rows[5000]?.candidate.key ?? "", add]]));
  });
  return tasks;
}
