/** One start of the program, used by somebody who presses everything, up to its end. */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { JSHandle, Page } from "playwright-core";
import type { Random } from "../../audio/testing/damage";
import { ACCESS_RULES, findAccessFaults } from "../../e2e/access-faults";
import { askMusic } from "../../e2e/music";
import { type Program, startProgram } from "../../e2e/program";
import type { ProgramFolder } from "../../e2e/program-folder";
import { rootOf } from "../../e2e/root";
import { themeNames } from "../../records/settings/theme-names";
import { LANGUAGES } from "../../shared/languages";
import { type AppPageId, administrationMenus1500 } from "../../ui/shell/root/navigation";
import type { Root } from "../../ui/shell/root/types";
import type { Journal } from "./journal";
import { aim, type Control, look, reach, type Sight } from "./sight";

/**
 * The list of pages follows the navigation's own menus, so an entry added there is visited without
 * a change here. Two targets are filtered out before the cast.
 */
const menus = Object.values(administrationMenus1500);
const PAGES = [
  "player",
  "export",
  "radio1980",
  ...menus.flatMap(({ items }) => items.map(({ target }) => target)),
]
  .filter((target) => target !== "add" && target !== "crest")
  .map((target) => target as AppPageId);
const TEXTS = [
  "",
  "a",
  "Löwe & Söhne",
  "1984",
  "-5",
  "99999999999",
  "Ωραία 😀",
  "<b>x</b>",
  "12:61",
  "x".repeat(60),
];
/** Whole notes from elsewhere, some of them for fields of one line. */
const PASTED = [
  "Löwe\tSöhne\r\n1984\tA 7",
  `${"Seite A: ".repeat(40)}\n`,
  " 3:45 ",
  "https://example.org/?a=1&b=2",
];
/**
 * Split at spaces when a key is drawn, so the space at the end of the first part keeps Backspace
 * and Control+a apart.
 */
const KEYS =
  "Escape Enter Tab Shift+Tab Space ArrowDown ArrowUp ArrowLeft ArrowRight PageDown Home End Delete Backspace " +
  "Control+a Control+c Control+x Control+v Control+s Control+z Control+y Alt+ArrowLeft";
/** The smallest window, and what 125, 150 and 200 % leave of the usual one. */
const SIZES = ["370x620", "700x620", "960x680", "800x567", "600x425", "1200x850"];
/** After so many steps on a page another one comes. */
const LONGEST_STAY = 25;
const LONGEST_WORK_MS = 45_000;
/** A busy machine takes its time, too. */
const LONGEST_ANSWER_MS = 5000;
const LONGEST_END_MS = 5000;
/**
 * Compared with the end of a control's key, which sight builds as tag#field, so "button#3103"
 * matches whatever the button says in the current language.
 */
const EXIT_BUTTON = "#3103";

interface PersonOptions {
  folder: ProgramFolder;
  /** What dialogs find: files that fit, and files that don't. */
  files: string;
  music: string;
  size: { width: number; height: number };
  /** How many times slower than this one the person's computer is. */
  slowdown: number;
  /**
   * The services in run.ts draw from the same numbers, so the moment of their requests shifts what
   * the person chooses next.
   */
  random: Random;
  journal: Journal;
  /** When to leave, by the clock. */
  end: number;
}

/** What must be there again at the next start, however the program ended. */
interface Kept {
  items: string;
  ratings: string;
}

/**
 * The counts, the judged places and the kept state live out here, not in visit, so a later start
 * goes on with what earlier ones pressed least and can compare what they left behind.
 */
export function createPerson(options: PersonOptions) {
  const { end, files, folder, journal, music, random, size, slowdown } = options;
  // The numbers run from 0 to 99, so 30 is met by 0 to 29.
  const isLucky = (percent: number) => random(100) < percent;
  // Needs a list that isn't empty, since the cast hides an undefined; callers add an entry or look
  // at the length first.
  const pick = <Value>(values: readonly Value[]) => values[random(values.length)] as Value;
  // Counted by page and control key together. Choosing and counting must build the same text, or
  // each control looks new forever.
  const pressed = new Map<string, number>();
  // Steps spent on a page, not arrivals: each step in the main window adds one.
  const visited = new Map<string, number>();
  const count = (counts: Map<string, number>, key: string) => counts.set(key, (counts.get(key) ?? 0) + 1);
  /** Pages and dialogs that a tool for people who don't see well has looked at. */
  const judged = new Set<string>();
  // Set just before an intended end, compared at the next start and then cleared. Undefined means
  // that there is nothing to compare.
  let kept: Kept | undefined;
  // How many of this program's dialogs are dealt with already; starts at 0 again with each
  // program.
  let answered = 0;

  /** Some cancel, some choose what doesn't fit. */
  async function answerDialogs(program: Program): Promise<void> {
    // The slice is a copy, so a dialog that opens meanwhile waits for the next step. Counting
    // before the answer keeps a failing one from being met again.
    for (const { kind, options } of program.dialogs.slice(answered)) {
      answered += 1;
      const asked = options as Record<string, unknown>;
      journal.step(`   ${kind} dialog: ${asked.title ?? asked.message}`);
      if (kind === "error") await journal.fault(`error box: ${asked.title}`, String(asked.content));
      else if (kind === "message") {
        // A message without a list of buttons counts as having one, so its answer is 0; three
        // buttons give 0, 1 or 2.
        const { length } = (asked.buttons as unknown[] | undefined) ?? [0];
        program.answer({ response: random(length) });
      } else if (isLucky(30)) program.answer({ canceled: true, filePath: "", filePaths: [] });
      else if (kind === "save") {
        // Splits at both kinds of slash, so "C:\Musik\Liste.csv" gives "Liste.csv" on any system.
        const name =
          String(asked.defaultPath ?? "Datei")
            .split(/[\\/]/)
            .at(-1) ?? "";
        program.answer({ canceled: false, filePath: join(files, isLucky(10) ? "fehlt" : "", name) });
      } else program.answer({ canceled: false, filePaths: [choosePath(asked)] });
    }
  }

  function choosePath({ filters, properties }: Record<string, unknown>): string {
    if ((properties as string[] | undefined)?.includes("openDirectory")) {
      return pick([music, files, join(files, "fehlt")]);
    }
    const endings = ((filters ?? []) as { extensions: string[] }[]).flatMap(({ extensions }) => extensions);
    const fits = (name: string) => endings.some((ending) => ending === "*" || name.endsWith(ending));
    // The added name keeps the list filled when no file has a fitting ending, and now and then
    // names a file that isn't there.
    return join(files, pick([...readdirSync(files).filter(fits), "fehlt"]));
  }

  // Takes the collection from the page's state and the ratings from the music service, both as
  // plain text, so that two starts can be compared with one !==.
  async function readKept(page: Page, root: JSHandle<Root>): Promise<Kept> {
    const query = { action: "query", q: "", matchMode: "text", limit: 50, offset: 0 };
    const { result } = (await askMusic(page, query)) as {
      result?: {
        records: { title: string; favourite: boolean; topFavourite110: boolean; disliked: boolean }[];
      };
    };
    const ratings = (result?.records ?? []).map(
      ({ disliked, favourite, title, topFavourite110 }) =>
        `${title} ${favourite} ${topFavourite110} ${disliked}`,
    );
    // Sorted, because the order of the answer says nothing about whether a rating was kept.
    return { items: (await root.evaluate(look)).items, ratings: ratings.sort().join("; ") };
  }

  /** What was pressed least comes first. */
  function choose({ controls, page }: Sight): number {
    // Never pressed weighs 1, pressed once 1/4, twice 1/9, so old controls still get a turn.
    const weights = controls.map(({ key }) => 1 / (1 + (pressed.get(`${page} ${key}`) ?? 0)) ** 2);
    // A random point on the line of all weights laid end to end. With weights 1 and 0.25 and the
    // point at 1.125, the first leaves 0.125 and the second goes below zero, so index 1 is chosen.
    // Without controls the result is -1, and visit presses a key instead.
    let rest = (random(1e6) / 1e6) * weights.reduce((sum, weight) => sum + weight, 0);
    return weights.findIndex((weight) => {
      rest -= weight;
      return rest <= 0;
    });
  }

  // The index counts in the list that the last look left in the page, not in one held here.
  async function press(page: Page, index: number, control: Control, place: string): Promise<void> {
    // Also scrolls the control into view and remembers it, so that the next look can tell whether
    // the keyboard got lost after it. Gives nothing if the control has left the page.
    const point = await page.evaluate(aim, index);
    if (!point) return;
    if (point.cover) await journal.fault(`${control.key} is covered by ${point.cover}`, place, page);
    if (isLucky(20)) {
      const key = pick(["Enter", "Space"]);
      journal.step(`${key} on ${control.name} at ${place}`);
      // The key goes to whatever has the focus, and aiming only scrolls, so the control must be
      // focused first.
      await page.evaluate(reach, index);
      await page.keyboard.press(key);
    } else {
      const clickCount = isLucky(12) ? 2 : 1;
      journal.step(`${clickCount === 2 ? "double " : ""}click ${control.name} at ${place}`);
      await page.mouse.click(point.x, point.y, { clickCount });
    }
    // The click or key before has put the focus into the field. A textarea reports "textarea" as
    // its type and so matches, too.
    if (/text|search|number|password/.test(control.type) && isLucky(20)) {
      const text = pick(PASTED);
      journal.step(`   paste ${JSON.stringify(text.slice(0, 40))}`);
      // Arrives as one piece of input without key events, as a paste does, while typing below
      // sends a key for each character.
      await page.keyboard.insertText(text);
    } else if (/text|search|number|password/.test(control.type)) {
      const text = pick(TEXTS);
      journal.step(`   type ${text}`);
      await page.keyboard.type(text);
    } else if (control.type === "select-one") {
      await page.keyboard.press(pick(["ArrowDown", "ArrowUp", "End"]));
      await page.keyboard.press("Enter");
    }
  }

  /** A slider, a marked text, a row, a picture: what isn't meant to be drawn must stay where it is. */
  async function drag(page: Page, index: number, control: Control, place: string): Promise<void> {
    const point = await page.evaluate(aim, index);
    if (!point) return;
    journal.step(`drag ${control.name} at ${place}`);
    await page.mouse.move(point.x, point.y);
    await page.mouse.down();
    // Several moves on the way let the page see a drag instead of a single jump.
    await page.mouse.move(random(size.width), random(size.height), { steps: 4 });
    await page.mouse.up();
  }

  /** Of a file from elsewhere, as people try with photos and tables. */
  async function drop(page: Page, place: string): Promise<void> {
    const file = pick(readdirSync(files));
    journal.step(`drop ${file} at ${place}`);
    const tools = await page.context().newCDPSession(page);
    const data = { items: [], files: [join(files, file)], dragOperationsMask: 1 };
    const [x, y] = [random(size.width), random(size.height)];
    // A page gets the drop only after it has accepted the drag over the same point, so the order
    // counts.
    for (const type of ["dragEnter", "dragOver", "drop"] as const) {
      await tools.send("Input.dispatchDragEvent", { type, x, y, data });
    }
    await tools.detach();
  }

  /** A second look tells what was only on its way. */
  async function noteFaults(page: Page, sight: Sight, again: () => Promise<Sight>): Promise<void> {
    if (sight.faults.length === 0) return;
    await pause(500);
    const { faults } = await again();
    // Faults are matched by their whole text; only what both looks report is written down.
    for (const fault of sight.faults) {
      if (faults.includes(fault)) await journal.fault(fault, sight.page, page);
    }
  }

  // Looks at each page and top dialog once for all starts together. The place is marked before the
  // check, so a check that fails isn't repeated.
  async function judge(page: Page, place: string): Promise<void> {
    if (judged.has(place)) return;
    judged.add(place);
    // A dialog may still be on its way.
    await pause(300);
    for (const text of await findAccessFaults(page, ACCESS_RULES)) {
      // The kind holds only the rule and the page, so the journal's limit counts per page; the
      // dialog and the full text go into the detail.
      await journal.fault(`${text.split(":")[0]} at ${place.split(" ")[0]}`, `${place}\n${text}`, page);
    }
  }

  /** Ends the program, unless a question comes in between. */
  async function leave(
    program: Program,
    read: () => Promise<Kept>,
    end: () => Promise<unknown>,
  ): Promise<void> {
    // Must come before the end, as a program that is gone can't be asked.
    kept = await read();
    await end();
    // The pause gives undefined, so only a real end counts as true.
    const hasEnded = await Promise.race([program.ended.then(() => true), pause(LONGEST_END_MS)]);
    // The program goes on and further steps may change the collection, so the next start must not
    // be compared with this reading.
    if (!hasEnded) kept = undefined;
  }

  async function crash(page: Page): Promise<void> {
    journal.step("the browser dies");
    const browser = await page.context().browser()?.newBrowserCDPSession();
    // The connection breaks with the browser, so a failing answer is expected here.
    await browser?.send("Browser.crash").catch(() => {});
  }

  async function enterFirstTime(program: Program, page: Page): Promise<void> {
    await page.locator(".language-gate section button").first().click();
    await page.locator(".language-gate button.primary").click();
    await page.locator(".music-page").waitFor();
    // Laid ready before the action that opens the dialog, because that action is awaited and would
    // otherwise wait for an answer.
    program.answer({ canceled: false, filePaths: [music] });
    await askMusic(page, { action: "selectRoot", role: "primary" });
    // That dialog has its answer already; without this the first step would answer it a second
    // time.
    answered = program.dialogs.length;
    await askMusic(page, { action: "scan" });
  }

  /** Goes on until the program has ended, or the time is over. */
  return async function visit(start: number): Promise<void> {
    answered = 0;
    journal.step(`== start ${start}`);
    // Ends the program on each way out of this function, also when a step throws.
    await using program = startProgram(folder);
    let hasEnded = false;
    program.ended.then(() => {
      hasEnded = true;
    });
    const page = await program.page();
    // Listeners only collect; the loop empties the list at each step and writes it down in order.
    const complaints: string[] = [];
    const follow = (each: Page) => {
      each.on("console", (message) => {
        // A station that one leaves ends in the middle.
        const isExpected = /favicon\.ico$|\/kf-radio1980\//.test(message.location().url);
        if (/error|warning/.test(message.type()) && !isExpected) complaints.push(message.text());
      });
      each.on("pageerror", ({ stack }) => complaints.push(`${stack}`));
      each.on("crash", () => complaints.push("The page crashed."));
      // Has to be there before look or aim run in the page. A window that closes at once may
      // refuse it.
      each.evaluate(KNOW_NAMES).catch(() => {});
    };
    page.context().on("page", follow);
    follow(page);
    const tools = await page.context().newCDPSession(page);
    await tools.send("Emulation.setCPUThrottlingRate", { rate: slowdown });
    await page.setViewportSize(size);
    if (start === 1) await enterFirstTime(program, page);
    await page.locator(".music-page").waitFor({ state: "attached" });
    const root = await rootOf(page);
    // The text stays empty until the state has loaded; reading earlier would report a lost
    // collection after each restart.
    while ((await root.evaluate(look)).items === "") await pause(200);

    const read = () => readKept(page, root);
    const found = await read();
    for (const part of ["items", "ratings"] as const) {
      if (kept && found[part] !== kept[part]) {
        await journal.fault(`other ${part} after a restart`, `${kept[part]}\n${found[part]}`);
      }
    }
    // From here on only an end through leave gives the next start something to compare.
    kept = undefined;
    await root.evaluate((root, lang) => root.savePreference("lang", lang), pick(LANGUAGES));
    await root.evaluate((root, theme) => root.savePreference("theme", theme), pick(themeNames));

    let heard = "";
    let stay = 0;
    let busySince = 0;
    // Steps until the person leaves, 100 to 349 at first. It doesn't end the loop by itself.
    let left = 100 + random(250);
    for (; Date.now() < end && !hasEnded; left--) {
      await answerDialogs(program);
      for (const text of complaints.splice(0)) {
        // Digits become 0, so "row 12" and "row 7" count as one kind.
        await journal.fault(`console: ${text.replace(/\d+/g, "0").slice(0, 120)}`, text, page);
      }
      const errors = program.errors();
      // The stream is given whole each time, so only what is new since the last step goes into the
      // detail.
      if (errors !== heard) await journal.fault("the host's error stream", errors.slice(heard.length));
      heard = errors;

      const others = page
        .context()
        .pages()
        .filter((each) => each !== page && !each.isClosed());
      const isElsewhere = others.length > 0 && isLucky(30);
      const target = isElsewhere ? pick(others) : page;
      const lookAgain = () => (isElsewhere ? target.evaluate(look, undefined) : root.evaluate(look));
      const asked = Date.now();
      const sight = await lookAgain();
      const wait = Date.now() - asked;
      // Grows with the slowdown: at 4 the page has 20 seconds.
      if (wait > LONGEST_ANSWER_MS * slowdown) await journal.fault("the page stood still", `${wait} ms`);
      await noteFaults(target, sight, lookAgain);
      const place = `${sight.page} ${sight.dialogs.at(-1) ?? ""}`;
      if (!sight.busy) await judge(target, place);
      if (!isElsewhere) {
        stay += 1;
        count(visited, sight.page);
        // Keeps the moment when the work began through all busy looks; one look that isn't busy
        // sets it back to 0.
        busySince = sight.busy ? busySince || Date.now() : 0;
        if (busySince && Date.now() - busySince > LONGEST_WORK_MS) {
          await journal.fault("busy without an end", sight.page, page);
        }
      }

      const index = choose(sight);
      const control = sight.controls[index];
      // Of 100 throws, 10 press a key, 2 resize, 1 drops a file, 3 drag and 84 use the control. In
      // another window the resizing throws drop a file, too.
      const dice = random(100);
      if (left < 0 && !isElsewhere) {
        journal.step(`leave at ${place}`);
        const close = async () => program.tell({ type: "close-window" });
        await leave(program, read, isLucky(60) ? close : () => crash(page));
        // Reached with the program still running when a question held it up; about ten steps later
        // the person tries again.
        left = 10;
      } else if (stay > LONGEST_STAY && !isElsewhere && !sight.busy && sight.dialogs.length === 0) {
        // One of the three least used pages, so the order differs even while several counts are
        // equal.
        const least = PAGES.toSorted((one, other) => (visited.get(one) ?? 0) - (visited.get(other) ?? 0));
        const next = pick(least.slice(0, 3));
        journal.step(`go to ${next}`);
        stay = 0;
        await root.evaluate((root, page) => root.navigateTo(page), next);
        // A click would meet what stood there before.
        await pause(300);
      } else if (dice < 10 || !control) {
        const key = pick(KEYS.split(" "));
        journal.step(`press ${key} at ${place}`);
        await target.keyboard.press(key);
      } else if (dice < 12 && !isElsewhere) {
        const [width = 0, height = 0] = pick(SIZES).split("x").map(Number);
        journal.step(`resize to ${width}x${height}`);
        await page.setViewportSize({ width, height });
      } else if (dice < 13) {
        await drop(target, place);
      } else if (dice < 16) {
        await drag(target, index, control, place);
      } else {
        count(pressed, `${sight.page} ${control.key}`);
        const use = () => press(target, index, control, place);
        // The exit button may end the program, so its press goes through leave, which reads the
        // state first.
        await (control.key.endsWith(EXIT_BUTTON) ? leave(program, read, use) : use());
      }
      // Now and then the next step comes at once.
      if (!isLucky(20)) await pause(100 + random(250));
    }
  };
}

/** The compiler that runs this file names functions by a helper that pages don't know. */
const KNOW_NAMES = "globalThis.__name = (task) => task";
