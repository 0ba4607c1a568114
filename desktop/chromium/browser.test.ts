/** Chromium on a screen, where it behaves otherwise than without one. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { launchBrowser } from "./browser";
import { chromiumPath } from "./chromium-path.mjs";
import { runChromium } from "./chromium-process";

const SCREEN = "/usr/bin/Xvfb";

test.runIf(existsSync(SCREEN))("the last window may close before another one opens", async () => {
  const screen = spawn(SCREEN, ["-displayfd", "3"], { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  onTestFinished(() => void screen.kill());
  const [display] = await once(screen.stdio[3] as Readable, "data");
  vi.stubEnv("DISPLAY", `:${String(display).trim()}`);
  const folder = mkdtempSync(join(tmpdir(), "browser-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));

  let onEnd = () => {};
  const ended = new Promise<void>((resolve) => {
    onEnd = resolve;
  });
  const browser = await launchBrowser({
    ...{ runChromium, executable: chromiumPath() ?? "", folder, headless: false, serverPort: 1 },
    ...{ onPopUp() {}, onEnd },
  });
  onTestFinished(browser.close);
  const destroyed = new Promise((resolve) => browser.session.on("Target.targetDestroyed", resolve));
  const bounds = { x: 20, y: 10, width: 500, height: 400 };
  const { id } = await browser.openWindow(bounds);
  await browser.session.send("Target.closeTarget", { targetId: id });
  await destroyed;
  // It would take a moment to end.
  await Promise.race([ended, pause(1000)]);
  expect(await Promise.race([browser.openWindow(bounds), ended])).toHaveProperty("session");
});
