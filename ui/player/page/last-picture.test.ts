/*
 * Checks the picture of the player that one start leaves for the next: what it keeps, what it
 * leaves out and when it no longer counts. A fixed piece of markup stands in for the drawn player,
 * `keepPlayerPicture` copies it, and `nextStart` shows the copy in an element of its own. Document
 * and storage are shared by the tests, so both are emptied after each one.
 */
import { afterEach, expect, test } from "vitest";
import { showPicture } from "../../shell/base/last-picture";
import { writeStored } from "../../shell/base/storage";
import { PREFERENCES_KEY } from "../../shell/preferences/stored-preferences";
import { makeTitles } from "../testing/test-page";
import { keepPlayerPicture } from "./last-picture";
import { LIST_PREFERENCES_KEY } from "./list-preferences";

/**
 * Their ids are t0 and t1, as in the rows of the markup below; the picture is only taken when both
 * agree in order.
 */
const titles = makeTitles(2);
const LIST = "test-list";
/** The player while the first title plays and the second one is ticked. */
const PLAYER = `
  <div class="app-shell" data-app-page="player">
    <input type="search" value="half a wo" />
    <div class="music-scroller">
      <div data-record-id="t0"><div class="music-row" data-current="true" data-playing="true">
        <span class="row-title">Titel 0<span class="badge">Läuft</span></span>
      </div></div>
      <div data-record-id="t1"><div class="music-row" data-selected="true"></div></div>
    </div>
    <section class="player-dock"><div>Titel 0</div></section>
  </div>`;

// A stored picture or a theme that stayed behind would show in the next test as if that one had
// made it.
afterEach(() => {
  document.body.replaceChildren();
  document.documentElement.removeAttribute("data-theme");
  localStorage.clear();
});

function nextStart(): HTMLElement | undefined {
  const root = document.createElement("div");
  return showPicture(root) ? root : undefined;
}

test("the next start shows the list at once, but nothing of what was only so then", () => {
  document.body.innerHTML = PLAYER;
  document.documentElement.dataset.theme = "green";
  keepPlayerPicture(titles, LIST);
  // Taken away again, so the green that is expected below can only come from the kept picture.
  document.documentElement.dataset.theme = "";

  const root = nextStart();
  expect(document.documentElement.dataset.theme).toBe("green");
  const rows = [...(root?.querySelectorAll<HTMLElement>(".music-row") ?? [])];
  // No data is left on either row, and the first one's text has lost its badge, so "Läuft" is
  // gone.
  expect(rows.map(({ dataset, textContent }) => [{ ...dataset }, textContent?.trim()])).toEqual([
    [{}, "Titel 0"],
    [{}, ""],
  ]);
  expect(root?.querySelector("input")?.value).toBe("");
  expect(root?.querySelector<HTMLElement>(".player-dock > *")?.style.visibility).toBe("hidden");
  // Nobody can press what isn't there yet.
  expect(root?.querySelector<HTMLElement>(".app-shell")?.inert).toBe(true);
});

test("a picture goes with what it was drawn from", () => {
  document.body.innerHTML = PLAYER;
  // Each round draws a valid picture first and then changes one stored value, which alone has to
  // make it void.
  for (const name of [LIST, LIST_PREFERENCES_KEY, PREFERENCES_KEY]) {
    keepPlayerPicture(titles, LIST);
    expect(nextStart()).toBeDefined();
    writeStored(name, "changed");
    expect(nextStart()).toBeUndefined();
  }
  // What shows now is another list than the one that the next start begins with.
  keepPlayerPicture(titles.toReversed(), LIST);
  // The picture of the last round is void already, so nothing shows unless the reversed titles
  // were wrongly taken.
  expect(nextStart()).toBeUndefined();
  // A dialog wouldn't be open then.
  document.body.insertAdjacentHTML(
    "beforeend",
    '<div class="backdrop"><section role="dialog"></section></div>',
  );
  keepPlayerPicture(titles, LIST);
  expect(nextStart()).toBeUndefined();
});
