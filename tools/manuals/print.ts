/** Prints pages to PDFs. What was printed once is kept under the digest of its page. */
import { mkdir, readdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { BrowserContext } from "playwright-core";
import { chromiumPath } from "../../desktop/chromium/chromium-path.mjs";
import { atomicWrite } from "../../host/files/atomic-write";
import { sha256Hex } from "../../host/files/sha256";

const PAGES_AT_ONCE = 3;

/** Gives each page's PDF, and forgets those of pages that are no longer asked for. */
export async function printPages(pages: ReadonlySet<string>, folder: string): Promise<Map<string, Buffer>> {
  await mkdir(folder, { recursive: true });
  const prints = new Map<string, Buffer>();
  const waiting: string[] = [];
  for (const page of pages) {
    const kept = await readFile(join(folder, fileOf(page))).catch(() => undefined);
    if (kept) prints.set(page, withoutTime(kept));
    else waiting.push(page);
  }

  if (waiting.length > 0) {
    await withBrowser(async (browser) => {
      const sheet = await browser.newPage();
      for (let page = waiting.shift(); page !== undefined; page = waiting.shift()) {
        await sheet.setContent(page);
        const pdf = await sheet.pdf({ outline: true, preferCSSPageSize: true, tagged: true });
        prints.set(page, withoutTime(pdf));
        await atomicWrite(join(folder, fileOf(page)), pdf);
      }
    });
  }

  const used = new Set([...pages].map(fileOf));
  const unused = (await readdir(folder)).filter((name) => name.endsWith(".pdf") && !used.has(name));
  await Promise.all(unused.map((name) => rm(join(folder, name), { force: true })));
  return prints;
}

/** The same page always gives the same file, or a release built twice would be two. Its tables count every byte. */
function withoutTime(pdf: Buffer): Buffer {
  const text = pdf.toString("latin1");
  const dates = /\/(CreationDate|ModDate) \(D:\d+/g;
  return Buffer.from(
    text.replace(dates, (date) => date.replace(/\d+$/, (time) => "20000101".padEnd(time.length, "0"))),
    "latin1",
  );
}

function fileOf(page: string): string {
  return `${sha256Hex(page)}.pdf`;
}

/** Lets the work run several times side by side. */
async function withBrowser(work: (browser: BrowserContext) => Promise<void>): Promise<void> {
  // Most builds print nothing and do without its long start.
  const { chromium } = await import("playwright-core");
  const executablePath = chromiumPath();
  const browser = await chromium.launch({
    // Windows always has the one named here.
    ...(executablePath ? { executablePath } : { channel: "msedge" }),
    chromiumSandbox: process.getuid?.() !== 0,
  });
  try {
    const context = await browser.newContext();
    await Promise.all(Array.from({ length: PAGES_AT_ONCE }, () => work(context)));
  } finally {
    await browser.close();
  }
}
