import { flushSync } from "react-dom";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { SortCriterion } from "../../../records/sort";
import { medium } from "../../../records/testing/media";
import { joinText } from "../../../shared/long-text";
import { waitUntil } from "../../../shared/testing/wait";
import { findMedia, findVisibleItems, searchFilters } from "../../shell/root/found-media";
import { noCriteria } from "../../shell/root/search-criteria";
import { drawWithRoot } from "../../shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import { ExportOptions } from "./export-options";

const tracks = [{ title: "Eins", position: "1", duration: "" }];
let program: TestRoot;
let clear = () => {};

beforeEach(async () => {
  program = await startTestRoot({
    items: [medium("1", { title: "Kreise", tracks }), medium("2", { title: "Leer" })],
  });
});
afterEach(() => {
  clear();
  program.stop();
});

/** Shows the options for what a search finds. */
function draw(artist: string, sort?: SortCriterion[]): void {
  const { items, preferences } = program.root.state.get();
  program.root.search.setCriteria({ artist });
  const filters = { ...searchFilters({ ...noCriteria, artist }, preferences), ...(sort && { sort }) };
  clear = drawWithRoot(
    program.root,
    <ExportOptions {...findMedia(findVisibleItems(items, preferences), filters)} />,
  );
}

async function press(id: string): Promise<void> {
  document.querySelector<HTMLElement>(`[data-field-id1988="${id}"]`)?.click();
  await waitUntil(() => !program.root.state.get().busy);
  flushSync(() => {});
}

test("each format leaves under its name, with songs when the person wants them", async () => {
  const { exportTextFile, exportBinaryFile } = program.services;
  draw("anna");
  await press("3050");
  const [name, text = "", mime] = exportTextFile.mock.lastCall ?? [];
  expect([name, mime]).toEqual([
    `Klangfach-Auswahl-${new Date().toISOString().slice(0, 10)}.csv`,
    "text/csv",
  ]);
  expect(text).not.toContain("Eins");
  expect(program.root.state.get().noticeText).toBe("Export erstellt");
  await press("3049");
  await press("3052");
  expect(JSON.parse(joinText(exportTextFile.mock.lastCall?.[1] ?? ""))).toMatchObject({
    includesTracks: true,
    count: 2,
    rowCount: 2,
  });
  await press("3051");
  expect(exportBinaryFile.mock.lastCall?.[0]).toMatch(/\.xlsx$/);
});

test("a closed dialog says nothing, and a full disk does", async () => {
  draw("");
  program.services.exportTextFile.mockRejectedValueOnce(new Error("aborted"));
  await press("3050");
  expect(program.root.state.get()).toMatchObject({ errorText: "", noticeText: "" });
  program.services.exportTextFile.mockRejectedValueOnce(new Error("Datei nicht gespeichert"));
  await press("3050");
  expect(program.root.state.get()).toMatchObject({ errorText: "Datei nicht gespeichert", noticeText: "" });
});

test("nothing found can't be exported, and a list of songs always has its songs", () => {
  draw("zzz");
  expect(document.querySelectorAll("button:disabled")).toHaveLength(4);
  clear();
  draw("", [{ key: "song", direction: "asc" }]);
  const songs = document.querySelector<HTMLInputElement>('[data-field-id1988="3049"]');
  expect(songs).toMatchObject({ checked: true, disabled: true });
});
