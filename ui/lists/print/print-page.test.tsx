import { afterEach, expect, test } from "vitest";
import { type Locator, page, userEvent } from "vitest/browser";
import type { MediaRecord } from "../../../records/record";
import { normalizePrintTemplate1200 } from "../../../records/settings/print-template";
import { medium } from "../../../records/testing/media";
import { drawWithRoot } from "../../shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../shell/root/testing/start-root";
import { PrintPage } from "./print-page";

let program: TestRoot;
let clear = () => {};
async function open(items: MediaRecord[]): Promise<void> {
  program = await startTestRoot({ items });
  clear = drawWithRoot(program.root, <PrintPage />);
}
afterEach(() => {
  clear();
  program.stop();
});

const songs = [
  { title: "Regen", position: "1", duration: "3:10" },
  { title: "Nacht", position: "2", duration: "4:00" },
];
const records = [
  medium("1", { title: "Kreise", genres: ["Jazz"], tracks: songs }),
  medium("2", { title: "Linien", kind: "Schallplatte", genres: ["Rock"] }),
];
const button = (name: string) => page.getByRole("button", { name, exact: true });
const tab = (name: string) => page.getByRole("tab", { name });
const box = (name: string) => page.getByRole("checkbox", { name, exact: true });
const template = () => normalizePrintTemplate1200(program.root.state.get().preferences.printTemplate);
/** Clicks one after the other before the page is painted anew, as somebody does while a computer stalls. */
async function clickAtOnce(...targets: Locator[]): Promise<void> {
  for (const target of targets) {
    (target.element() as HTMLElement).click();
    await Promise.resolve();
  }
}
/** What was handed to the printer last. */
const printed = () => program.services.printHtmlDocument.mock.lastCall ?? [];

test("what is filtered and ticked is printed, under the title of the page's head", async () => {
  await open([...records, medium("3", { title: "Punkte" })]);
  await page.getByText("Genre: Alle").click();
  await box("Jazz").click();
  await expect.element(page.getByText("1 Medium ausgewählt")).toBeVisible();
  await clickAtOnce(button("Filter zurücksetzen"), page.getByText("Linien"));
  await expect.element(page.getByText("2 Medien ausgewählt")).toBeVisible();

  await tab("Seitenkopf").click();
  await userEvent.fill(page.getByLabelText("Text", { exact: true }), "Mein Regal");
  await button("Drucken / PDF").click();
  await expect.element(page.getByText("Druckdialog geöffnet.")).toBeVisible();
  const [html, title, orientation] = printed();
  expect([title, orientation]).toEqual(["Mein Regal", "portrait"]);
  expect(["Kreise", "Linien", "Punkte"].map((name) => html?.includes(name))).toEqual([true, false, true]);
});

test("who prints right after the last change of a filter gets the list of that filter", async () => {
  await open(records);
  await page.getByText("Genre: Alle").click();
  await clickAtOnce(box("Jazz"), button("Drucken / PDF"));
  await expect.poll(() => printed()[0]).toContain("Linien");
  expect(printed()[0]).not.toContain("Kreise");
});

test("a print that is called off takes its notice away", async () => {
  await open(records);
  await button("Drucken / PDF").click();
  const notice = page.getByText("Druckdialog geöffnet.", { exact: false });
  await expect.element(notice).toBeVisible();
  const detail = { requestId: "1", code: "aborted" };
  window.dispatchEvent(new CustomEvent("kf-print-error", { detail }));
  await expect.element(notice).not.toBeInTheDocument();
});

test("while a long list becomes a file, only the next print has to wait", async () => {
  await open(records);
  const tell = (saved: boolean) => {
    const detail = { requestId: "1", title: "Klangfach", saved };
    window.dispatchEvent(new CustomEvent("kf-print-started", { detail }));
  };
  tell(false);
  await expect.element(button("Bitte warten …")).toBeDisabled();
  await expect.element(button("Vorschau")).toBeEnabled();
  tell(true);
  await expect.element(button("Drucken / PDF")).toBeEnabled();
});

test("a size of two digits can be typed, and an impossible one is put right", async () => {
  await open(records);
  await tab("Sortierung & Spalten").click();
  const size = page.getByLabelText("Tabellenschrift (pt)");
  await userEvent.fill(size, "");
  await userEvent.type(size, "12");
  await expect.element(size).toHaveValue(12);
  expect(template().fontSize).toBe(12);
  await userEvent.fill(size, "99");
  await userEvent.tab();
  await expect.element(size).toHaveValue(16);
});

test("a list that is sorted by songs says which ones", async () => {
  await open(records);
  await tab("Sortierung & Spalten").click();
  await box("Lieder mitdrucken").click();
  expect(template().columns).toEqual(expect.arrayContaining(["song", "trackPosition"]));
  await page.getByLabelText("Priorität 3").selectOptions("Laufzeit");
  await expect.element(box("Lieder mitdrucken")).toBeDisabled();
  await expect.element(box("Laufzeit")).toBeChecked();
  await expect.element(box("Laufzeit")).toBeDisabled();
  await button("Drucken / PDF").click();
  await expect.poll(() => printed()[0]).toMatch(/Laufzeit.*Regen.*3:10.*Nacht/s);
});

test("after a search for a song, the hits and that song are printed, or the whole collection", async () => {
  await open(records);
  program.root.search.setCriteria({ track: "nach" });
  await expect.element(page.getByText("1 Medium ausgewählt")).toBeVisible();
  await tab("Sortierung & Spalten").click();
  await box("Lieder mitdrucken").click();
  await button("Drucken / PDF").click();
  await expect.poll(() => printed()[0]).toMatch(/Inhaltstitel: nach.*Nacht/s);
  expect(printed()[0]).not.toContain("Regen");
  await tab("Auswahl & Filter").click();
  await page.getByLabelText("Ausgangsbestand").selectOptions("Gesamter Bestand (2)");
  await button("Drucken / PDF").click();
  await expect.poll(() => printed()[0]).toContain("Regen");
  expect(printed()[0]).not.toContain("Inhaltstitel");
});

test("a kind that was chosen for another list is no choice in this one", async () => {
  await open(records);
  await page.getByText("Tonträgerart: Alle").click();
  await box("LP").click();
  program.root.search.setCriteria({ kind: "Schallplatte" });
  await expect.element(page.getByText("Tonträgerart: 0 / 1")).toBeVisible();
  await button("Filter zurücksetzen").click();
});

test("a list that can't be printed says why, and nothing is printed without media", async () => {
  await open(records);
  program.root.state.set({ busy: true });
  await button("Drucken / PDF").click();
  await expect.element(page.getByRole("status").getByText("Bitte warten …")).toBeVisible();
  program.root.state.set({ busy: false });
  await button("Auswahl aufheben").click();
  await expect.element(button("Drucken / PDF")).toBeDisabled();
  expect(printed()).toEqual([]);
});
