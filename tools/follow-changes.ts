/** Builds the page anew after each saved change, and lets the open window show it. */
import { watch } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { chromium } from "playwright-core";
import { repository, writePage } from "./build";

const PAGE_FOLDERS = [
  "catalogue",
  "documents",
  "exchange",
  "extras",
  "records",
  "shared",
  "texts",
  "ui",
  "web",
];
const address = `http://127.0.0.1:${process.env.KLANGFACH_TOOLS}`;

let isBuilding = false;
let isChanged = false;

async function follow(): Promise<void> {
  isChanged = true;
  if (isBuilding) return;
  isBuilding = true;
  while (isChanged) {
    // Editors write a file in several steps.
    await pause(100);
    isChanged = false;
    const start = performance.now();
    await writePage()
      .then(reload)
      .then(() => console.log(`Shown after ${((performance.now() - start) / 1000).toFixed(1)} s.`))
      // What is wrong with a source was said already; the next change may mend it.
      .catch((error: Error) => console.error(error.message.split("\n")[0]));
  }
  isBuilding = false;
}

async function reload(): Promise<void> {
  const browser = await chromium.connectOverCDP(address);
  try {
    const pages = browser.contexts().flatMap((context) => context.pages());
    const [main] = pages.filter((page) => /^(app|http):\/\/klangfach\b/.test(page.url()));
    await main?.reload();
  } finally {
    await browser.close();
  }
}

for (const folder of PAGE_FOLDERS) watch(join(repository, folder), { recursive: true }, follow);
console.log(
  `Changes of the page show at once; those of the host need a new start. Developer tools: ${address}`,
);
