/** What a listener does on the player page, with a library and a player of the test. */
import { Profiler, type ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { waitUntil } from "../../shared/testing/wait";
import { showPicture } from "../shell/base/last-picture";
import { RootContext } from "../shell/root/context";
import { startTestRoot, type TestRoot } from "../shell/root/testing/start-root";
import { PlayerDock } from "./dock/dock";
import { Catalogue } from "./list/catalogue";
import { QueuePanel } from "./queue/queue-dialog";
import { MusicPageContext } from "./screens/context";
import { makeTitles, startTestPage, type TestPage, type TestPageOptions } from "./testing/test-page";

let shell: TestRoot;
let music: TestPage;
let view: ReactRoot;
let endBrowsing: () => void;
/**
 * The counts run on through all tests, so a test has to compare them with a copy of its own.
 */
const drawn = { list: 0, dock: 0 };

function Counted({ children, id }: { children: ReactNode; id: keyof typeof drawn }) {
  return (
    <Profiler
      id={id}
      onRender={() => {
        drawn[id] += 1;
      }}
    >
      {children}
    </Profiler>
  );
}

/**
 * Comes back as soon as one row shows. Longer lists arrive in two steps, so a test that needs all
 * rows waits for them itself.
 */
async function open(options?: TestPageOptions, more?: ReactNode): Promise<void> {
  music = startTestPage(options);
  endBrowsing = music.page.followBrowsing();
  flushSync(() =>
    view.render(
      <RootContext value={shell.root}>
        <MusicPageContext value={music.page}>
          <Counted id="list">
            <Catalogue />
          </Counted>
          <Counted id="dock">
            <PlayerDock />
          </Counted>
          {more}
        </MusicPageContext>
      </RootContext>,
    ),
  );
  await waitUntil(() => rows().length > 0);
}

beforeEach(async () => {
  shell = await startTestRoot();
  view = createRoot(document.body.appendChild(document.createElement("div")));
});

// The view goes first and at once, while the page and the root that it reads still run. Every test
// has to call open, as it sets what is stopped here.
afterEach(() => {
  flushSync(() => view.unmount());
  document.body.replaceChildren();
  endBrowsing();
  music.stop();
  shell.stop();
});

/** The results stay where they are, unseen, while the queue shows. */
const rows = () =>
  [...document.querySelectorAll<HTMLElement>(".music-row")].filter((row) => !row.closest("[hidden]"));
const shownTitles = () => rows().map((row) => row.querySelector(".source-title-text")?.textContent);
/**
 * The place counts through the whole document, hidden parts included. Where nothing fits, the
 * result is undefined despite its type, and several tests wait for just that.
 */
const field = (id: number, place = 0) =>
  document.querySelectorAll<HTMLElement>(`[data-field-id1988="${id}"]`)[place] as HTMLElement;
const code = (id: string) => document.querySelector(`[data-field-code="${id}"]`) as HTMLButtonElement;

test("the list that stands there is in the next start's first picture", async () => {
  // This hides the outer shell: here it is the document's first div, which gets its class and page
  // before anything is drawn into it.
  const shell = document.querySelector("div") as HTMLElement;
  shell.className = "app-shell";
  shell.dataset.appPage = "player";
  await open({ titles: makeTitles(20) });
  const next = document.createElement("div");
  // The picture is tried again until there is one to put into the new element.
  await waitUntil(() => showPicture(next));
  const titles = [...next.querySelectorAll(".source-title-text")].map(({ textContent }) => textContent);
  expect(titles).toEqual(shownTitles());
});

test("while a title plays, its time draws the dock again and nothing of the list", async () => {
  await open({ titles: makeTitles(50) });
  // The first question asks for 40 rows only. The other ten must have come too, or their arrival
  // would count as a drawing of the list.
  await waitUntil(() => rows().length === 50);
  await userEvent.click(field(3592, 2));
  await waitUntil(() => rows()[2]?.dataset.playing);
  await waitUntil(() => !music.page.state.get().busy);
  // A copy, since the counters themselves go on rising.
  const before = { ...drawn };
  await music.pass(3);
  expect(field(3615)).toHaveProperty("value", "3");
  expect(drawn.list).toBe(before.list);
  // More than two further drawings means at least three, one for each second that passed.
  expect(drawn.dock).toBeGreaterThan(before.dock + 2);
});

test("after many other titles were looked at, a row still opens and the dock tells what plays", async () => {
  await open();
  music.player.setQueue(["t1"]);
  await music.player.playIndex(0);
  // Leaving out the first three adds 1497 other records, none of which is t0 or t1 again.
  flushSync(() => music.page.addRecords(makeTitles(1500).slice(3)));
  const first = rows()[0]?.querySelector(".row-main");
  first?.dispatchEvent(new PointerEvent("contextmenu", { bubbles: true, pointerType: "mouse" }));
  expect(music.page.state.get().dialogs.files?.title).toBe("Titel 0");
  expect(document.querySelector(".now-playing-title .title")?.textContent).toBe("Titel 1");
});

test("ticked titles play in the order of their choice, and the list follows them", async () => {
  await open({ titles: makeTitles(5) });
  // The ticks go against the order of the list, so that the queue t3, t1, t0 can only come from
  // the order of the clicks.
  for (const place of [3, 1, 0]) await userEvent.click(field(3590, place));
  await userEvent.click(field(3581));
  await waitUntil(() => shownTitles().length === 3);
  expect(shownTitles()).toEqual(["Titel 3", "Titel 1", "Titel 0"]);

  // This is the row of t0. Once t1 plays, t3 drops out and t0 moves from the third place to the
  // second, in the same element.
  const last = rows()[2];
  await music.player.playIndex(1);
  await waitUntil(() => shownTitles().length === 2);
  // What moves up stays the same row: a hundred new ones with each title would hold the page up.
  expect(rows()[1]).toBe(last);
  // The number is the place in the queue, not in what shows: t1 is the first row but the second
  // title.
  expect(rows()[0]?.querySelector(".number")?.textContent).toBe("2");
  expect(rows()[0]?.dataset.playing).toBe("true");
  await userEvent.click(field(3574));
  expect(shownTitles()).toHaveLength(5);
  // Nothing changes under the pointer of somebody who is about to choose.
  await userEvent.hover(rows()[2] as HTMLElement);
  await music.player.playIndex(0);
  // In the full list t3 stands at index 3, although it is the first in the queue.
  await waitUntil(() => rows()[3]?.dataset.playing);
  // One more frame gives the list the chance to jump, which it must not do.
  await new Promise(requestAnimationFrame);
  expect(shownTitles()).toHaveLength(5);
  // The pointer leaves the rows, so that the list may follow again.
  await userEvent.hover(field(3615));
  // The next title brings the list back to what plays.
  await music.player.next();
  await waitUntil(() => shownTitles().length === 2);
  // Following changed only what shows; the queue still holds all three titles.
  expect(music.player.getState().queue).toEqual(["t3", "t1", "t0"]);
});

test("all titles that show can be ticked while the library reads them anew, but not before another list is there", async () => {
  await open({ titles: makeTitles(450) });
  const all = field(3579) as HTMLInputElement;
  await waitUntil(() => !all.disabled);
  const { answers, asked } = music.host;
  const answer = answers.query;
  // Each query waits for the promise that is current when it is asked. Replacing it lets earlier
  // queries through and holds back later ones.
  let answered = Promise.withResolvers<void>();
  answers.query = async (query) => {
    await answered.promise;
    return answer?.(query) as never;
  };
  // Emptied so that only a query from the coming refresh ends the wait below.
  asked.length = 0;
  // As when a scan has ended.
  music.page.refreshMusicList1500();
  await waitUntil(() => asked.some(({ action }) => action === "query"));
  await userEvent.click(all);
  expect([all.checked, music.page.state.get().listLoading]).toEqual([true, true]);

  music.page.browse({ query: "Titel 3" });
  await waitUntil(() => all.disabled);
  // The promise is replaced in the same turn, before the released query can go on. The question
  // for the remaining rows then meets the new promise and is held back, which leaves only the
  // first rows to be seen.
  answered.resolve();
  // The first titles come ahead of the rest.
  answered = Promise.withResolvers();
  await waitUntil(() => shownTitles()[0] === "Titel 3");
  // So it doesn't turn pale.
  expect([all.disabled, all.dataset.rows]).toEqual([true, "some"]);
  answered.resolve();
  await waitUntil(() => !all.disabled);
  // Of the titles 0 to 449, those with "Titel 3" are number 3, the ten from 30 to 39 and the
  // hundred from 300 to 399: 111 together.
  expect(music.page.state.get().records).toHaveLength(111);
});

test("the keyboard goes down the list with arrows, and with Tab past it", async () => {
  await open({ titles: makeTitles(30) });
  const focused = () => document.activeElement as HTMLElement;
  const row = () => focused().closest<HTMLElement>("[data-ordinal]")?.dataset.ordinal;
  field(3551).focus();
  await userEvent.keyboard("{ArrowDown}");
  expect(row()).toBe("1");
  // The last control above the rows.
  field(3597).focus();
  // Tab enters at row 1, two arrows lead to row 3, and the space ticks it. Ordinals count from 1
  // but ids from 0, so row 3 is t2.
  await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown} ");
  expect([row(), music.page.state.get().selection]).toEqual(["3", new Set(["t2"])]);
  await userEvent.keyboard("{Tab}{ArrowDown}{Enter}");
  await waitUntil(() => music.player.getState().recordId === "t3");
  // Five Tabs stay among the controls of row 4. The sixth goes to the dock and not to row 5, so
  // nobody has to tab through the whole list.
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Tab}{Tab}");
  expect(row()).toBe("4");
  await userEvent.keyboard("{Tab}");
  expect(focused().closest(".player-dock")).not.toBeNull();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  expect(row()).toBe("4");
});

test("a click with Shift chooses all songs from the last one on", async () => {
  await open({ titles: makeTitles(9) });
  const boxes = document.querySelectorAll<HTMLElement>(".row-choice > input");
  await userEvent.click(boxes[2] as HTMLElement);
  await userEvent.click(boxes[5] as HTMLElement, { modifiers: ["Shift"] });
  expect([...music.page.state.get().selection]).toEqual(["t2", "t3", "t4", "t5"]);
  // Browsers mark text on a click with Shift; none may be left marked here.
  expect(getSelection()?.toString()).toBe("");
});

test("each stage of a heart, and each title that is added, can be heard", async () => {
  await open();
  const heart = field(3505);
  const heard: (string | null)[] = [];
  for (let press = 0; press < 3; press++) {
    await userEvent.click(heart);
    // Read straight after the click, without waiting for the library, so it must already fit the
    // rating that shows at once. The third press is back at stage 0, which has no description.
    heard.push(heart.ariaDescription);
  }
  expect(heard).toEqual(["Favoriten 1", "Favoriten 2", null]);

  const said = () => [...document.querySelectorAll("[role=status]")].map(({ textContent }) => textContent);
  await userEvent.click(field(3593, 0));
  await userEvent.click(field(3593, 1));
  await waitUntil(() => said().includes("1 folgender Titel"));
});

test("a found title goes next into the queue, unless it was excluded meanwhile", async () => {
  await open({ titles: makeTitles(12) });
  music.player.setQueue(["t0", "t1"]);
  const search = field(3724) as HTMLInputElement;
  await userEvent.fill(search, "Titel 11");
  await waitUntil(() => !code("5.1.56").disabled);
  await userEvent.click(code("5.1.56"));
  await waitUntil(() => search.value === "");
  // The title lands right behind t0, not at the end.
  expect(music.player.getState().queue).toEqual(["t0", "t11", "t1"]);

  await userEvent.fill(search, "Titel 10");
  await waitUntil(() => !code("5.1.57").disabled);
  // Only the library learns of the exclusion, after the page has found the title. The click must
  // therefore not rely on the earlier answer.
  music.library.titles = music.library.titles.map((title) => ({ ...title, disliked: title.id === "t10" }));
  await userEvent.click(code("5.1.57"));
  await waitUntil(() => field(3727));
  expect(field(3727).textContent).toBe("An Wiedergabeliste anhängen: Keine passenden Titel");
});

test("the found titles are reached with the arrow down, and go when one goes on elsewhere", async () => {
  await open({ titles: makeTitles(12) });
  const search = field(3724) as HTMLInputElement;
  await userEvent.fill(search, "Titel 1");
  // Titles 1, 10 and 11 fit, so the third result tells that all are there.
  await waitUntil(() => field(3726, 2));
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  // The first arrow leads from the field to the first result, the second to the next one, at place
  // 1.
  expect(document.activeElement).toBe(field(3726, 1));
  expect(field(3726, 1).ariaPressed).toBe("true");
  await userEvent.click(field(3549));
  await waitUntil(() => !code("5.1.56").checkVisibility());
  expect(search.value).toBe("Titel 1");
});

test("a spoken term starts the search; a second press stops listening without a word", async () => {
  await open({ titles: makeTitles(12) });
  const heard: string[] = [];
  Object.assign(window.KFNative ?? {}, {
    // Stands in for the device's speech recognition and notes the id of each request, with which
    // the test answers later.
    startListeningRequest: (_lang: string, requestId: string) => heard.push(requestId),
  });
  const voice = code("5.1.58");
  await userEvent.click(voice);
  expect(voice.getAttribute("aria-pressed")).toBe("true");
  await userEvent.click(voice);
  // There is no notice at all: stopping on purpose isn't a failure.
  expect([voice.getAttribute("aria-pressed"), field(3727)]).toEqual(["false", undefined]);

  await userEvent.click(voice);
  // The first id belongs to the request that was stopped, so the answer carries the second. The
  // spaces around the text must not reach the field.
  const detail = { requestId: heard[1] as string, text: " Titel 7 " };
  window.dispatchEvent(new CustomEvent("kf-speech", { detail }));
  await waitUntil(() => field(3726));
  expect(field(3724)).toHaveProperty("value", "Titel 7");
  expect(voice.getAttribute("aria-pressed")).toBe("false");
});

test("the title counter starts anew after two seconds of holding, not earlier", async () => {
  await open();
  const reset = vi.spyOn(music.page.player, "resetPlayedTitles");
  const counter = field(3620);
  counter.focus();
  // Only now, because open waits in real time.
  vi.useFakeTimers();
  const press = (type: string) => counter.dispatchEvent(new KeyboardEvent(type, { key: " ", bubbles: true }));
  press("keydown");
  vi.advanceTimersByTime(1900);
  press("keyup");
  // By now 2900 ms have passed since the key went down. A timer that the release had not stopped
  // would have gone off.
  vi.advanceTimersByTime(1000);
  expect(reset).not.toHaveBeenCalled();
  press("keydown");
  vi.advanceTimersByTime(2000);
  expect(reset).toHaveBeenCalledOnce();
  // The tests that follow wait in real time again.
  vi.useRealTimers();
});

test("the button for the next title keeps the focus at the end of the queue", async () => {
  await open();
  music.player.setQueue(["t0", "t1"]);
  await music.player.playIndex(0);
  const next = field(3611) as HTMLButtonElement;
  await waitUntil(() => !next.disabled);
  next.focus();
  await userEvent.keyboard("{Enter}");
  // Only aria-disabled is set while the button has the focus, since a button that is really
  // disabled can't keep it. The second Enter then does nothing, and t1 stays. The real disabling
  // comes after the blur.
  await waitUntil(() => next.ariaDisabled === "true");
  await userEvent.keyboard("{Enter}");
  expect([document.activeElement, music.player.getState().recordId]).toEqual([next, "t1"]);
  next.blur();
  await waitUntil(() => next.disabled);
});

test("the keyboard stays in the queue when the title that it is at has its turn", async () => {
  await open({}, <QueuePanel />);
  music.player.setQueue(["t0", "t1", "t2"]);
  await waitUntil(() => field(3658, 1));
  field(3658).focus();
  await music.player.next();
  await waitUntil(() => !field(3658, 1));
  // The entry that had the focus is gone, and the one that is now first has it instead.
  expect(document.activeElement).toBe(field(3658));
  // Nothing follows the last one.
  await music.player.next();
  await waitUntil(() => !field(3658));
  await music.player.previous();
  await waitUntil(() => field(3658));
  // An entry is back, but the focus was lost when the queue ran empty and must not be pulled in
  // again.
  expect(document.activeElement).toBe(document.body);
});

test("the volume's slider gives the focus back to its button when it closes", async () => {
  await open();
  const button = code("5.1.55");
  const slider = field(3617);
  button.focus();
  await userEvent.keyboard("{Enter}{Tab}{ArrowLeft}");
  // One press of the arrow takes half a percent off the full volume.
  expect([document.activeElement, slider.ariaValueText]).toEqual([slider, "99,5 %"]);
  await userEvent.keyboard("{Escape}");
  expect([document.activeElement, button.ariaExpanded]).toEqual([button, "false"]);
});

test("while titles fade, the button is called what it shows", async () => {
  await open();
  music.player.setCrossfade(5);
  music.player.setQueue(["t0", "t1"]);
  await music.player.playIndex(0);
  // Not awaited, because the label has to be seen while the fade still runs.
  void music.player.fadeNext();
  await waitUntil(() => field(3612).textContent === "Überblendung läuft");
  // The name for screen readers has to change along with the visible text.
  expect(page.elementLocator(field(3612))).toHaveAccessibleName("Überblendung läuft");
});
