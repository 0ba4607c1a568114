import { join } from "node:path";
import { expect, test } from "vitest";
import { makeMusic } from "./music";
import { field, findMusic, shownTitle } from "./player-page";
import { click, startProgram } from "./program";
import { createProgramFolder } from "./program-folder";

/** A record of the demo data. Its files lie on the disk in another order, and one song is there in two versions. */
const artist = "Gossamer Engine";
const album = "The Clockmaker’s Orchard";
const songs = [
  { title: "The Clockmaker’s Orchard", album },
  { title: "Overture for Nineteen Clocks", album },
  { title: "Pendulum Weather", album: "First Winding" },
  { title: "Pendulum Weather", album: "Second Winding" },
];

test("a record of the shelf plays from its files in its own order, with the version that one chose", async () => {
  using folder = createProgramFolder();
  const music = join(folder.path, "Musik");
  makeMusic(
    music,
    songs.map((song, index) => ({ ...song, artist, seconds: 3 + 20 * index, file: `${index}` })),
  );
  await using program = startProgram(folder);
  await click(await program.page(), "Deutsch");
  const page = await findMusic(program, music, songs.length);
  await click(
    page,
    "Zur Startauswahl",
    "Verwaltung",
    "Sammlung",
    "Sammlung durchsuchen",
    "Ja, Demodaten laden",
  );
  await page.locator("[data-field-key1988='album'] input").fill(album);
  await page.locator(".result-card", { hasText: album }).getByRole("button", { name: "Details" }).click();
  await click(page, "Album abspielen");
  const slots = page.locator(".album-slots > li");
  await slots.first().waitFor();
  // Who looked and plays nothing is back at the medium.
  await page.keyboard.press("Escape");
  await page.getByRole("dialog", { name: "Mediendetails" }).getByText(album).first().waitFor();
  await click(page, "Album abspielen");

  const states = () => slots.evaluateAll((rows) => rows.map((row) => (row as HTMLElement).dataset.status));
  await expect.poll(states).toEqual(["matched", "matched", "ambiguous", "missing", "missing", "missing"]);
  const second = slots.nth(2).locator("li", { hasText: "Second Winding" });
  await second.getByRole("button", { name: "Diese Aufnahme merken" }).click();
  await click(page, "3 gefundene Titel abspielen");

  await expect.poll(() => shownTitle(page).textContent()).toBe("Overture for Nineteen Clocks");
  await field(page, 3575).click();
  const queue = page.locator(".music-scroller:not([hidden]) .music-row");
  await expect.poll(() => queue.count()).toBe(3);
  const order = ["Overture for Nineteen Clocks", "The Clockmaker’s Orchard", "Pendulum Weather"];
  await expect
    .poll(() => queue.allTextContents())
    .toEqual(order.map((title) => expect.stringContaining(title)));
  // Only its length tells which version sounds.
  await queue.nth(2).locator(".row-play").click();
  await expect.poll(async () => Math.floor(Number(await field(page, 3615).getAttribute("max")))).toBe(63);

  // The shelf and the files of the album are one work.
  await click(page, "Zur Startauswahl", "Verwaltung", "Sammlung", "Medienübersicht");
  await page.locator(".media-overview input[type=search]").fill(album);
  await expect.poll(() => page.locator(".work .badge").allTextContents()).toEqual(["LP", "MP3"]);
});
