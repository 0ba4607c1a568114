import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { ComparisonDialog } from "../../../catalogue/discogs/comparison-dialog";
import type { CatalogRow } from "../../../records/catalogue-kinds";
import { createRecord, type MediaRecord } from "../../../records/record";
import { drawWithRoot } from "../../shell/root/testing/draw-with-root";
import { createTestServices, startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import { CataloguePage } from "./catalogue-page";
import { ReleaseDialog } from "./release-dialog";
import "../../shell/base/theme/theme.css";

const track = (title: string) => ({ title, position: "", duration: "" });
const rows: CatalogRow[] = [
  { Artist: "Trio Abendlicht", Title: "Kreise", Format: "LP", release_id: "7", tracks: [track("Regen")] },
  {
    Artist: "Various",
    Title: "Hafen",
    Format: "CD",
    release_id: 8,
    Label: "Nordlicht",
    tracks: [track("Ebbe")],
  },
];
const release = { id: 8, country: "Germany", formats: [{ name: "CD" }], tracklist: [{ title: "Ebbe" }] };
const medium = (id: string, change: Partial<MediaRecord>): MediaRecord => {
  return { ...createRecord(), id, shelf: "A", position: id, ...change };
};

let program: TestRoot;
let clearPage: () => void;
afterEach(() => {
  clearPage();
  program.stop();
});

test("a release is found by its songs, and goes to a medium on the shelf", async () => {
  const items = [medium("1", { discogs_id: 7, kind: "Schallplatte" }), medium("2", { title: "Hafen" })];
  const { store } = createTestServices({ items });
  const loads = { loadDiscogsCatalog: async () => rows, loadRelease: async () => release };
  program = await startTestRoot({ items, store: Object.assign(store, loads) as never });
  clearPage = drawWithRoot(
    program.root,
    <>
      <CataloguePage />
      <ReleaseDialog />
      <ComparisonDialog />
    </>,
  );
  const shown = () =>
    [...document.querySelectorAll(".catalogue-row strong")].map(({ textContent }) => textContent);
  await expect.poll(shown).toEqual(["Kreise", "Hafen"]);
  expect(document.querySelector(".catalogue-row")?.textContent).toContain("Fach A · Platten-Nummer 1");
  await userEvent.fill(document.querySelector("input") as Element, "nordlicht ebbe");
  await expect.poll(shown).toEqual(["Hafen"]);
  await userEvent.fill(document.querySelector("input") as Element, "");
  await userEvent.click(document.querySelector("[data-field-id1988='3065']") as Element);
  await expect.poll(shown).toEqual(["Hafen"]);

  await userEvent.click(document.querySelector(".catalogue-row") as Element);
  const assign = () => document.querySelector<HTMLButtonElement>("[data-field-id1988='3168']");
  await expect.poll(() => assign()?.disabled).toBe(false);
  await userEvent.click(assign() as Element);
  await userEvent.click(document.querySelector(".comparison + .dialog-actions .primary") as Element);
  await expect.poll(() => program.root.state.get().items[1]).toMatchObject({ discogs_id: 8, shelf: "A" });
  await expect.poll(() => document.querySelector(".dialog")).toBeNull();
  await expect.poll(shown).toEqual([]);
  await userEvent.click(document.querySelector(".empty button") as Element);
  expect(program.root.state.get().page).toBe("discogs-online");
});
