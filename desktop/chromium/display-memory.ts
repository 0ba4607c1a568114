import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { ChromiumScreen } from "./screen";

/**
 * Chromium tells of the displays only when it shows a window, but the program wants to know before. So the
 * displays of the last time count until then.
 */
export function rememberDisplays(screen: ChromiumScreen, file: string): void {
  try {
    screen.update(JSON.parse(readFileSync(file, "utf8")));
  } catch {
    // The first start: the usual display will do.
  }
  const write = () => {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify(screen.getAllDisplays()));
  };
  for (const change of ["display-added", "display-removed", "display-metrics-changed"] as const) {
    screen.on(change, write);
  }
}
