import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createRecord, type MediaRecord } from "../../../records/record";
import { LANGUAGES } from "../../../shared/languages";
import { joinText } from "../../../shared/long-text";
import { waitUntil } from "../../../shared/testing/wait";
import { RootContext } from "../../shell/root/context";
import { saveDisplaySort } from "../../shell/root/display-sort";
import type { SearchCriteria } from "../../shell/root/search-criteria";
import { startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import { CollectionPage } from "./collection-page";
import { SearchModeDialog } from "./search-mode-dialog";
import "../../shell/base/theme/theme.css";

/** By which quiet buttons reach out, so that their words end in line. */
const QUIET_MARGIN = 8;
let program: TestRoot;
let drawn: ReactRoot;
async function open(items: MediaRecord[], criteria: Partial<SearchCriteria> = {}): Promise<void> {
  program = await startTestRoot({ items });
  program.root.search.setCriteria(criteria);
  drawn = createRoot(document.body.appendChild(document.createElement("div")));
  draw();
}
function draw(): void {
  flushSync(() =>
    drawn.render(
      <RootContext value={program.root}>
        <CollectionPage />
        <SearchModeDialog />
      </RootContext>,
    ),
  );
}
afterEach(() => {
  flushSync(() => drawn.unmount());
  program.stop();
});

function medium(id: string, fields: Partial<MediaRecord>): MediaRecord {
  return { ...createRecord(), id, title: id, shelf: "A 7", position: "12", ...fields };
}

const cards = () => [...document.querySelectorAll<HTMLElement>(".result-card")];
const button = (name: string) => page.getByRole("button", { name, exact: true });
/** What a card says: its name, and what follows that. */
const linesOf = (card = cards()[0]) =>
  Array.from(card?.querySelectorAll(".result-text > strong, .result-text > * > span") ?? [], (text) =>
    text.textContent?.trim(),
  );

const sampler = medium("Kuschelrock 3", {
  artist: "Various",
  kind: "MC",
  tracks: [
    { title: "Regen", position: "1", duration: "3:10", artist: "Odile Vauclair", side: "A", counter: "0040" },
    { title: "Nacht", position: "2", duration: "4:00", artist: "Odile Vauclair" },
    { title: "Nachtzug", position: "3", duration: "4:00", artist: "Trio Abendlicht" },
  ],
});
const album = medium("Kreise", {
  artist: "Odile Vauclair",
  discs: 2,
  tracks: [{ title: "Kreise", position: "1", duration: "4:00" }],
});

test("A cover that can't be loaded leaves the sign of its medium", async () => {
  await open([{ ...album, cover: "data:image/jpeg;base64,AAAA" }]);
  program.root.savePreference("covers", true);
  await expect.poll(() => document.querySelector(".result-card .table-cover")?.tagName).toBe("svg");
});

test("Half a word finds a medium while it is typed, and its place is there to read", async () => {
  await open([sampler, album]);
  await userEvent.type(page.getByRole("textbox", { name: "Albumtitel" }), "Krei");
  await waitUntil(() => cards().length === 1);
  expect(linesOf()).toEqual(["Kreise", "Odile Vauclair", "CD", "Doppelalbum · 2 CDs"]);
  const places = document.querySelectorAll(".result-location > span > *");
  expect(Array.from(places, (text) => text.textContent)).toEqual(["Fach", "A 7", "Nummer", "12"]);
});

test("The arrow down leads from the words to the first hit, and on from one to the next", async () => {
  await open([sampler, album]);
  await userEvent.click(page.getByRole("textbox", { name: "Albumtitel" }));
  const focused = () => cards().indexOf(document.activeElement?.closest(".result-card") as HTMLElement);
  const walk: number[] = [];
  for (const key of ["{ArrowDown}", "{ArrowDown}", "{ArrowDown}", "{ArrowUp}"]) {
    await userEvent.keyboard(key);
    walk.push(focused());
  }
  expect(walk).toEqual([0, 1, 1, 0]);
});

test("After Enter a screen reader hears how much was found", async () => {
  await open([sampler, album]);
  await userEvent.type(page.getByRole("textbox", { name: "Albumtitel" }), "Krei{Enter}");
  await expect.element(page.getByRole("region", { name: "Suchergebnisse" })).toHaveFocus();
  await expect
    .element(page.getByRole("region", { name: "Suchergebnisse" }))
    .toHaveAccessibleDescription("1 Treffer");
});

test("An export right behind a typed letter holds what that finds", async () => {
  await open([sampler, album]);
  flushSync(() => program.root.state.set({ page: "export" }));
  program.root.search.setCriteria({ album: "Krei" });
  document.querySelector<HTMLElement>("[data-field-id1988='3050']")?.click();
  const { exportTextFile } = program.services;
  await expect.poll(() => joinText(exportTextFile.mock.lastCall?.[1] ?? "")).toContain("Kreise");
  expect(joinText(exportTextFile.mock.lastCall?.[1] ?? "")).not.toContain("Kuschelrock");
});

test("A year that is half typed leaves nothing out yet", async () => {
  await open([medium("Früh", { year: "1971" }), medium("Spät", { year: "1999", position: "13" })], {
    yearTo: "198",
  });
  expect(cards()).toHaveLength(2);
  await userEvent.type(page.getByLabelText("Jahr bis"), "4");
  await waitUntil(() => cards().length === 1);
  expect(linesOf()[0]).toBe("Früh");
});

test.each<[what: string, criteria: Partial<SearchCriteria>, first: string[]]>([
  ["a track", { track: "nacht" }, ["Nacht", "Odile Vauclair", "Kuschelrock 3"]],
  [
    "a guest on a sampler",
    { artist: "vauclair", kind: "MC" },
    ["Regen", "Odile Vauclair", "Kuschelrock 3", "Seite A", "+1 Weitere Liedtreffer"],
  ],
  ["the artist of an album", { artist: "vauclair", kind: "CD" }, ["Kreise", "Odile Vauclair"]],
])("Who looks for %s reads that first", async (_, criteria, first) => {
  await open([sampler, album], criteria);
  expect(linesOf().slice(0, first.length)).toEqual(first);
});

test("The words before the genres open their list, too", async () => {
  await open([album]);
  await userEvent.click(page.getByText("Genre / Stil", { exact: true }));
  await waitUntil(() => program.root.state.get().genreDialog);
});

test("A sort by songs lists each song with what it is sorted by", async () => {
  await open([sampler, album]);
  saveDisplaySort(program.root, [{ key: "counter", direction: "asc" }]);
  await waitUntil(() => cards().length === 4);
  expect(linesOf().slice(2, -2)).toEqual([
    "Kuschelrock 3",
    "Seite A",
    "Anfangszählerstand: 0040",
    "Liednummer: 1",
    "3:10",
  ]);
  await button("Standardsortierung").click();
  await waitUntil(() => cards().length === 2);
});

test("A long list comes thirty at a time", async () => {
  await open(Array.from({ length: 61 }, (_, index) => medium(`Folge ${index}`, { position: String(index) })));
  const counts = [cards().length];
  while (button("Weitere 30 anzeigen").query()) {
    await button("Weitere 30 anzeigen").click();
    counts.push(cards().length);
  }
  expect(counts).toEqual([30, 60, 61]);
});

test("A word that also begins names asks how it is meant", async () => {
  await open([medium("Regen", {}), medium("Nach dem Regen", { position: "13" })]);
  await userEvent.type(page.getByRole("textbox", { name: "Albumtitel" }), "regen{Enter}");
  await expect.poll(() => document.activeElement?.textContent).toMatch(/^Suchbegriff am Anfang/);
  await userEvent.keyboard("{Enter}");
  await waitUntil(() => cards().length === 1);
  expect(linesOf()[0]).toBe("Regen");
});

test("An empty shelf, and a search without results, say what to do next", async () => {
  await open([]);
  await button("Medium hinzufügen").click();
  expect(program.root.editor.state.get().record).toBeDefined();
  await program.root.saveCollectionItems([album]);
  program.root.search.setCriteria({ track: "Sommer" });
  await page.getByText("Keine Treffer").click();
  await button("Neue Suche").click();
  await waitUntil(() => cards().length === 1);
  expect(document.activeElement?.getAttribute("name")).toBe("artist");
});

test("What lies in a hidden kind isn't taken for lost", async () => {
  await open([sampler, album], { track: "nacht" });
  program.root.savePreference("visibleKinds", ["CD"]);
  await button("1 Treffer in ausgeblendeten Medienarten").click();
  expect(program.root.state.get().page).toBe("media1200");
});

test("When the medium that had the focus is gone, the keyboard goes on in the list", async () => {
  await open([album, sampler]);
  cards()[0]?.querySelector("button")?.focus();
  await program.root.saveCollectionItems([sampler]);
  await waitUntil(() => cards().length === 1);
  await expect.poll(() => document.activeElement?.className).toBe("result-list");
});

test("Shelves whose long names begin alike can be told apart", async () => {
  await open([medium("Oben", { shelf: "Keller links hinten oben", position: "Sonderband 12" })]);
  const places = [...document.querySelectorAll(".result-location strong")];
  expect(places.map(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toEqual([0, 0]);
});

test("A card warns before anybody goes to the shelf in vain", async () => {
  const fields = { location_conflict: true, kind: "Schallplatte", discogs_id: 5 } as const;
  await open([medium("Leer", { ...fields, availability: "missing" }), medium("Doppelt", fields)]);
  const marks = cards().map((card) => [...card.querySelectorAll(".badge")].map((mark) => mark.textContent));
  expect(marks).toEqual([
    ["Stellplatz mehrfach belegt", "Ausgabe ungeprüft"],
    ["Leere Hülle – Medium fehlt", "Ausgabe ungeprüft"],
  ]);
});

test("A list in an order of its own fits a window at twice the size, whatever the language", async () => {
  const [width, height] = [innerWidth, innerHeight];
  await open(Array.from({ length: 20 }, (_, index) => medium(`${index}`, {})));
  saveDisplaySort(program.root, [{ key: "artist", direction: "desc" }]);
  // As wide as the page's margins and its scroll bar leave it.
  await page.viewport(600, 425);
  document.body.style.width = "537px";
  const wider: string[] = [];
  for (const lang of LANGUAGES) {
    program.root.savePreference("lang", lang);
    draw();
    await button(program.root.translateText("Standardsortierung")).findElement();
    const [head, ...buttons] = document.querySelectorAll(".table-head, .table-head > button");
    const end = (head?.getBoundingClientRect().right ?? 0) + QUIET_MARGIN;
    if (buttons.some((each) => each.getBoundingClientRect().right > end)) wider.push(lang);
  }
  document.body.style.width = "";
  await page.viewport(width, height);
  expect(wider).toEqual([]);
});

test.each([
  [370, 331],
  [591, 528],
  [700, 637],
])("A window %i wide says whole which genres are chosen, whatever the language", async (wide, room) => {
  const [width, height] = [innerWidth, innerHeight];
  await open([album]);
  await page.viewport(wide, 620);
  // As wide as the page's margins and its scroll bar leave it.
  document.body.style.width = `${room}px`;
  const unread: string[] = [];
  for (const lang of LANGUAGES) {
    program.root.savePreference("lang", lang);
    document.documentElement.lang = lang;
    draw();
    const words = await page.getByText(program.root.translateText("Alle Genres")).findElement();
    const line = document.querySelector(".search-filters");
    if (words.scrollWidth > words.clientWidth || (line?.scrollWidth ?? 0) > room) unread.push(lang);
    if ((line?.querySelector("input")?.closest("label")?.clientHeight ?? 0) > 36) unread.push(lang);
  }
  document.documentElement.lang = "";
  document.body.style.width = "";
  await page.viewport(width, height);
  expect(unread).toEqual([]);
});
