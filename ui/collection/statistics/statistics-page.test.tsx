import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { createRecord, type MediaRecord } from "../../../records/record";
import { waitUntil } from "../../../shared/testing/wait";
import { RootContext } from "../../shell/root/context";
import { startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import type { StatisticsTab } from "../../shell/root/types";
import { StatisticsPage } from "./statistics-page";

let program: TestRoot;
let drawn: ReactRoot;
async function open(items: MediaRecord[], statisticsTab: StatisticsTab = "overview"): Promise<void> {
  program = await startTestRoot({ items });
  program.root.state.set({ statisticsTab });
  drawn = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    drawn.render(
      <RootContext value={program.root}>
        <StatisticsPage />
      </RootContext>,
    ),
  );
  const counting = () => document.querySelector("[role=status]") !== null;
  // A large collection takes a moment to count, so the first picture doesn't wait for it.
  expect(counting()).toBe(true);
  await waitUntil(() => !counting());
}
afterEach(() => {
  flushSync(() => drawn.unmount());
  program.stop();
});

const song = { title: "Regen", position: "1", duration: "" };
const cd: MediaRecord = {
  ...createRecord(),
  id: "cd",
  title: "Kreise",
  shelf: "A 7",
  position: "12",
  tracks: [song],
};
const lp: MediaRecord = { ...cd, id: "lp", kind: "Schallplatte", discogs_id: 5, tracks: [song, song] };
const tape: MediaRecord = {
  ...createRecord(),
  id: "tape",
  kind: "TB",
  discogs_id: 6,
  discogs_match: "confirmed",
};

const countOf = (label: string) =>
  document.querySelector(`[data-field-key1988="${label}"] > dd`)?.textContent;

test("Hidden kinds leave the counts, but neither the Discogs checks nor the coverage", async () => {
  await open([cd, lp, tape]);
  const figures = () => [
    countOf("Sammlungseinträge"),
    countOf("Ungeprüfte Discogs-Zuordnungen"),
    countOf("Bestätigte Discogs-Zuordnungen"),
    document.querySelector("section strong")?.textContent,
  ];
  expect(figures()).toEqual(["3", "1", "1", "67 %"]);
  program.root.savePreference("visibleKinds", ["CD"]);
  await expect.poll(figures).toEqual(["1", "1", "1", "33 %"]);
});

test("An empty collection counts nothing", async () => {
  await open([]);
  expect(document.querySelectorAll("dd")).toHaveLength(19);
  expect(new Set(Array.from(document.querySelectorAll("dd"), (count) => count.textContent))).toEqual(
    new Set(["0"]),
  );
  await page.getByRole("tab", { name: "Jahrgänge" }).click();
  await expect.element(page.getByText("Noch keine Angaben vorhanden.")).toBeVisible();
});

test.each<[StatisticsTab, summary: string, records: string[]]>([
  [
    "duplicates",
    "RegenInterpret unbekannt3 ×",
    ["CD · KreiseFach A 7 · Nummer 12", "LP · KreiseFach A 7 · Platten-Nummer 12"],
  ],
  ["both", "KreiseInterpret unbekannt", ["CDFach A 7 · Nummer 12", "LPFach A 7 · Platten-Nummer 12"]],
])("The groups of %s lead to their media", async (tab, summary, records) => {
  await open([cd, lp, tape], tab);
  const groups = document.querySelectorAll("summary");
  expect(Array.from(groups, (group) => group.textContent)).toEqual([summary]);
  groups[0]?.click();
  await waitUntil(() => document.querySelector("details button"));
  const buttons = document.querySelectorAll<HTMLButtonElement>("details button");
  expect(Array.from(buttons, (button) => button.textContent)).toEqual(records);
  buttons[1]?.click();
  expect(program.root.state.get().details).toBe(lp);
});

test("An artist whose name is one very long word leaves the page as wide as the window", async () => {
  await open([{ ...cd, artist: "Donaudampfschifffahrts".repeat(10) }], "artists");
  const { scrollWidth, clientWidth } = document.documentElement;
  expect(scrollWidth).toBe(clientWidth);
});
