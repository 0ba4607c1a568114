/** What the browser engine takes by itself: a window with a page of plain lines, and no program behind it. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { chromiumPath } from "../../desktop/chromium/chromium-path.mjs";
import { folderSwitches } from "../../desktop/chromium/chromium-process";
import type { Rectangle } from "../../desktop/desktop";
import { median } from "./median";
import { costsOf } from "./process-costs";
import type { Row } from "./run";
import type { Screen } from "./screen";
import { measureWheel } from "./wheel";

const PAGE = `data:text/html,<body style="background:navy;color:white;font:16px/28px sans-serif"><script>
for (let i = 0; i < 5000; i++) document.body.append(i + " Title of a song and its artist", document.createElement("br"))
</script>`;

export async function* measureBareBrowser(
  screen: Screen,
  folder: string,
  place: Rectangle,
): AsyncIterable<Row> {
  const open = () =>
    spawn(
      chromiumPath() ?? "",
      [
        ...folderSwitches({ folder: join(folder, "bare"), headless: false }),
        ...["--no-first-run", "--disable-extensions", "--disable-background-networking"],
        ...["--window-position=0,0", "--window-size=1200,850", `--app=${PAGE}`],
      ],
      { env: { ...process.env, DISPLAY: screen.display }, stdio: "ignore" },
    );
  const row = (what: string, milliseconds: number) => ({ what: `the bare browser: ${what}`, milliseconds });

  let browser = open();
  const end = async () => {
    const ended = once(browser, "exit");
    browser.kill();
    await ended;
  };
  await pause(5000);
  const start = await median(3, async () => {
    await end();
    return screen.measureChange(place, () => {
      browser = open();
    });
  });
  yield row("start until a page shows", start);
  const [often = 0, longest = 0] = await measureWheel(screen, place);
  yield row("19 of 20 pictures while the wheel turns", often);
  yield row("the longest wait for a picture meanwhile", longest);
  yield { what: "the bare browser: memory", megabytes: costsOf(browser).megabytes };
  await end();
}
