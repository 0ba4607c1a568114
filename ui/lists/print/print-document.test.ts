import { expect, onTestFinished, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import { medium } from "../../../records/testing/media";
import { joinText } from "../../../shared/long-text";
import { createTranslateText } from "../../../texts/translate";
import { printColumnWidths1200 } from "./columns";
import { buildPrintDocument1200, type PrintDocument1200 } from "./print-document";

const german = (text: string) => text;

/** Draws the document as a browser prints it, and gives its pages. */
function openPages({ html }: Pick<PrintDocument1200, "html">): HTMLElement[] {
  const frame = document.createElement("iframe");
  frame.style.cssText = "width:1200px;height:900px";
  document.body.append(frame);
  onTestFinished(() => frame.remove());
  frame.contentDocument?.write(joinText(html));
  return Array.from(frame.contentDocument?.querySelectorAll<HTMLElement>(".kfpr-page") ?? []);
}

const textOf = (page: HTMLElement | undefined, selector: string) =>
  Array.from(page?.querySelectorAll<HTMLElement>(selector) ?? [], (element) => element.textContent);

/** Names of many lengths, some of which break otherwise on a page of only CDs than on one of all kinds. */
function makeMedia(count: number, kinds: readonly MediaRecord["kind"][]): MediaRecord[] {
  return Array.from({ length: count }, (_, index) =>
    medium(String(index), {
      kind: kinds[index % kinds.length] as MediaRecord["kind"],
      artist: `Die Kapelle ${"am See ".repeat(1 + (index % 11))}`,
      title: `Lieder ${"aus der großen weiten Welt ".repeat(index % 9)}`,
    }),
  );
}

test.each<[what: string, fields: object, shelf: string]>([
  ["usual", {}, "Im Keller hinter der Treppe ".repeat(5)],
  ["large and wide", { fontSize: 16, orientation: "landscape" }, "Im Keller"],
  ["small, with tracks", { fontSize: 8, sort: [{ key: "duration", direction: "desc" }] }, "1"],
])("no page of a mixed list runs into its footer: %s", async (_, fields, shelf) => {
  // One shelf of each kind, so that most pages have another table than the list.
  const records = makeMedia(400, ["CD", "Buch", "MC"]).map((record) => ({
    ...record,
    shelf: `${record.kind}`,
  }));
  records.push(medium("far", { shelf }));
  const list = await buildPrintDocument1200(records, { version: 3, ...fields }, german);
  const pages = openPages(list);
  expect([list.rows, list.pages]).toEqual([401, pages.length]);
  const room = pages.map((page) => {
    const [table, footer] = [".kfpr-table", ".kfpr-footer"].map((part) => page.querySelector(part));
    return Number(footer?.getBoundingClientRect().top) - Number(table?.getBoundingClientRect().bottom);
  });
  expect(Math.min(...room)).toBeGreaterThan(0);
  expect(pages.flatMap((page) => textOf(page, "tbody tr:not(.kfpr-fach1200)"))).toHaveLength(401);
});

test("a page names its columns after what it lists, and a shelf that goes on says so", async () => {
  const records = [
    ...Array.from({ length: 50 }, (_, index) => medium(String(index), { shelf: "2" })),
    medium("book", { kind: "Buch", shelf: "" }),
    medium("record", { kind: "Schallplatte", shelf: "7" }),
  ];
  const pages = openPages(await buildPrintDocument1200(records, {}, german));
  const headings = pages.map((page) => textOf(page, "th").slice(0, 3).join(" "));
  expect(headings).toEqual(["Fach Nummer Med.", "Fach Nr. Med."]);
  expect(pages.map((page) => textOf(page, ".kfpr-fach1200"))).toEqual([
    ["Fach 2"],
    ["Fach 2 – Fortsetzung", "Fach 7", "Fach Noch nicht zugeordnet"],
  ]);
  expect(textOf(pages[1], ".kfpr-footer")).toEqual(["Seite 2 / 2"]);
  expect(textOf(pages[1], "td:nth-child(3) span").slice(-3)).toEqual(["LP", "Bücher /", "Comics"]);
});

test("what others wrote prints as text, and a genre as its words", async () => {
  const mark = `<img src=x onerror="alert(1)">&'`;
  const record = medium("1", { title: mark, genres: ["Rock"] });
  const filters = { query: "", genre: "branch:rock", recordFormat: "all" };
  const list = await buildPrintDocument1200(
    [record],
    { lines: [{ text: mark }] },
    german,
    "de",
    false,
    filters,
    mark,
  );
  expect(list.html).not.toContain("<img");
  const [page] = openPages(list);
  expect(textOf(page, ".kfpr-line")).toEqual([mark, "Velquor Software"]);
  expect(textOf(page, ".kfpr-scope1200")).toEqual([`CD · Genre: Rock · ${mark}`]);
  expect(textOf(page, "td").join()).toContain(mark);
});

test.each(["Wohnzimmer", "Wohnzimmer links"])("the shelf %j has its name in one line", async (shelf) => {
  const [page] = openPages(await buildPrintDocument1200([medium("1", { shelf })], {}, german, "de"));
  expect(textOf(page, "tbody td:first-child span")).toContain(shelf);
});

test("a cassette that is named after hundreds of clips doesn't keep the list from being printed", async () => {
  const tracks = Array.from({ length: 300 }, (_, clip) => ({
    title: `Clip ${clip}`,
    position: "",
    duration: "",
  }));
  const cassette = medium("1", { kind: "VC", title: "", tracks });
  const [page] = openPages(await buildPrintDocument1200([cassette], {}, german, "de"));
  expect(textOf(page, "td").join()).toMatch(/Clip 0 \/ Clip 1 .* …/);
});

test.each<[what: string, records: MediaRecord[], template: object, message: string]>([
  [
    "a header that fills the page",
    [medium("1")],
    { lines: Array(4).fill({ text: "Klangfach ".repeat(20), size: 28 }), orientation: "landscape" },
    "The page header is too tall. Please reduce the font or logo size.",
  ],
  [
    "a logo that is no picture",
    [medium("1")],
    { right: { data: "data:image/png;base64,AAAA" } },
    "The logo could not be loaded.",
  ],
  [
    "a list of more than 15 MiB",
    [medium("1", { tracks: Array(40_000).fill({ title: "", position: "", duration: "" }) })],
    { sort: [{ key: "song", direction: "asc" }], version: 3 },
    "The print list is too large. Please narrow the selection or remove the logos.",
  ],
])("%s has its own message, and nothing stays behind", async (_, records, template, message) => {
  const before = document.body.childElementCount;
  const building = buildPrintDocument1200(
    records,
    template,
    createTranslateText(() => "en"),
    "en",
  );
  await expect(building).rejects.toThrow(message);
  expect(document.body.childElementCount).toBe(before);
});

test("columns share the page as their texts need it", () => {
  const columns = ["shelf", "position", "artist", "title", "year", "count"] as const;
  const shape = { fontSize: 9, orientation: "portrait" } as const;
  const round = (widths: readonly number[]) => widths.map((width) => Number(width.toFixed(3)));
  expect(round(printColumnWidths1200({ ...shape, columns: [...columns] }))).toEqual([
    5.405, 5.144, 34.622, 43.117, 7.207, 4.505,
  ]);
  expect(round(printColumnWidths1200({ ...shape, columns: [...columns, "song", "trackPosition"] }))).toEqual([
    5.376, 5.376, 21.853, 27.216, 5.376, 4.839, 17.06, 12.903,
  ]);
});
