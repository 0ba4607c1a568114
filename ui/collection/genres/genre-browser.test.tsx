/*
 * Tests the genre browser in a real browser against four small records. Each test draws it with
 * its own props and then reads the heading, the entries and the pressed button from the page.
 * Together they cover which branch opens for a filter value, searching, moving through the
 * branches by keyboard, and an empty collection.
 */
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { createRecord, type MediaRecord } from "../../../records/record";
import { GenreBrowser, type GenreBrowserProps } from "./genre-browser";

let root: Root;
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
});
afterEach(() => flushSync(() => root.unmount()));

/**
 * The defaults come before the given props, so a test can replace the items as well.
 */
function open(props: Partial<GenreBrowserProps>): void {
  flushSync(() => root.render(<GenreBrowser items={items} tr={(text) => text} locale="de-DE" {...props} />));
}

/**
 * Four records in all: one in the rock branch, two that write the same genre differently and have
 * to be counted together, and one without genre or style.
 */
const records: Partial<MediaRecord>[] = [
  { genres: ["Rock"], styles: ["Blues-Rock"] },
  { genres: ["Hip-Hop"] },
  { genres: ["Hip Hop"] },
  {},
];
const items = records.map((fields) => ({ ...createRecord(), ...fields }));

const heading = () => document.querySelector("h3");
/**
 * The text of an entry runs its name and its count together, so "Hip Hop2" means two records.
 */
const entries = () => Array.from(document.querySelectorAll(".genre-entry"), (entry) => entry.textContent);
const pressed = () => document.querySelector("[aria-pressed=true]")?.textContent;

// No record belongs to the branch in the last row, so the list of branches is expected, with
// nothing pressed.
test.each([
  ["all", "Sparten", "Alle Genres4"],
  ["missing", "Weitere / unzugeordnet", "Ohne Genre / Stil1"],
  ["branch:rock", "Rock", "Ganze Sparte auswählen1"],
  // The term also belongs to the branch of the blues, which comes later.
  ["style:blues rock", "Rock", "Blues-Rock1"],
  ["branch:latin", "Sparten", undefined],
])("Opened on %s it shows %s", (value, title, chosen) => {
  // Without `onChange` the browser only shows its entries, so a choice that can be pressed needs
  // one, even if it does nothing.
  open({ value, onChange: () => {} });
  expect([heading()?.textContent, pressed()]).toEqual([title, chosen]);
});

test("A search finds a genre in every way to write it, and the choice is its filter", async () => {
  const onChange = vi.fn();
  open({ onChange });
  for (const text of ["hip", "hip-hop"]) {
    await userEvent.fill(page.getByRole("textbox"), text);
    expect(entries()).toEqual(["Alle Genres4", "Hip Hop2"]);
  }
  await page.getByRole("button", { name: /Hip Hop/ }).click();
  // The exact count also proves that typing a search does not choose anything yet.
  expect(onChange).toHaveBeenCalledExactlyOnceWith("genre:hip hop");
  await userEvent.fill(page.getByRole("textbox"), "polka");
  await expect.element(page.getByText("Keine Treffer")).toBeVisible();
});

test("Without a choice it only shows, and the keyboard follows into a branch and back", async () => {
  open({});
  await page.getByRole("button", { name: /^Rock/ }).click();
  expect(entries()).toEqual(["Rock1", "Blues-Rock1"]);
  expect(document.activeElement).toBe(heading());
  expect(document.querySelectorAll("button")).toHaveLength(1);
  // The only button left is the one that leads back, and it stands before the heading. Shift and
  // Tab reach it only because the focus was moved to the heading.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  expect(document.activeElement?.textContent).toBe("Sparten");
});

test("An empty collection has no genres", () => {
  // The value names a branch, but with no items the message has to appear all the same.
  open({ items: [], value: "branch:rock" });
  expect(heading()?.nextElementSibling?.nextElementSibling?.textContent).toBe(
    "Keine Genre- oder Stilangaben vorhanden.",
  );
});
