import { createRef } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, onTestFinished, test } from "vitest";
import type { MusicRecord1500 } from "../../../shared/music";
import { waitUntil } from "../../../shared/testing/wait";
import { makeTitles } from "../testing/test-page";
import { VirtualRecordList1604 } from "./virtual-list";

let root: Root;
const scroller = createRef<HTMLDivElement>();

async function show(count: number): Promise<HTMLElement> {
  root = createRoot(document.body.appendChild(document.createElement("div")));
  return draw(makeTitles(count));
}

async function draw(records: readonly MusicRecord1500[]): Promise<HTMLElement> {
  flushSync(() =>
    root.render(
      <div ref={scroller} style={{ height: 500, overflow: "auto" }}>
        <VirtualRecordList1604
          records={records}
          scrollRef={scroller}
          renderRow={({ title }, index) => (
            <div tabIndex={-1} style={{ height: 40 + (index % 3) * 10 }}>
              {title}
            </div>
          )}
        />
      </div>,
    ),
  );
  await frames();
  return scroller.current as HTMLElement;
}

afterEach(() => {
  flushSync(() => root.unmount());
  document.body.replaceChildren();
});

const rows = () => [...document.querySelectorAll<HTMLElement>("[data-record-id]")];
const titles = () => rows().map((row) => row.textContent);

/** Rows are measured in one frame and placed in the next. A busy page puts that off, and a timer comes after it. */
async function frames(count = 4): Promise<void> {
  for (let frame = 0; frame < count; frame++) {
    await new Promise(requestAnimationFrame);
    await new Promise((resolve) => setTimeout(resolve));
  }
}

test("long lists draw only the rows around what is seen, from the first to the last", async () => {
  await show(400);
  await waitUntil(() => rows().length === 400);
  flushSync(() => root.unmount());
  const scroller = await show(100_000);
  expect(titles().slice(0, 2)).toEqual(["Titel 0", "Titel 1"]);
  expect(rows().length).toBeLessThan(100);
  // The scroll bar tells how far one has come.
  await expect.poll(() => scroller.scrollHeight / 100_000).toBeCloseTo(50, 0);
  scroller.scrollTop = scroller.scrollHeight;
  await waitUntil(() => titles().at(-1) === "Titel 99999");
  await frames();
  const last = rows().at(-1) as HTMLElement;
  expect(last.getBoundingClientRect().bottom).toBeLessThanOrEqual(
    scroller.getBoundingClientRect().bottom + 1,
  );
});

test("going up through rows that were never seen moves them by what was scrolled", async () => {
  const scroller = await show(5000);
  scroller.scrollTop = 200_000;
  await frames(8);
  const jumps: number[] = [];
  for (let step = 0; step < 25; step++) {
    const top = scroller.getBoundingClientRect().top;
    const row = await waitUntil(() => rows().find((each) => each.getBoundingClientRect().top > top + 100));
    const before = row.getBoundingClientRect().top;
    scroller.scrollTop -= 60;
    await frames();
    jumps.push(Math.round(row.getBoundingClientRect().top - before));
  }
  expect(new Set(jumps)).toEqual(new Set([60]));
});

test("where a row goes, the next one has its keyboard; scrolling calls nobody back", async () => {
  const focused = () => document.activeElement?.textContent;
  const records = makeTitles(1000);
  const scroller = await show(1000);
  rows()[3]?.querySelector("div")?.focus();
  await draw(records.toSpliced(3, 1));
  expect(focused()).toBe("Titel 4");
  // Whoever hears that the focus goes may measure the page, while the list is half changed.
  const measure = () => void document.body.offsetHeight;
  document.addEventListener("focusout", measure);
  onTestFinished(() => document.removeEventListener("focusout", measure));
  scroller.scrollTop = 20_000;
  await waitUntil(() => !titles().includes("Titel 4"));
  await frames();
  expect([document.activeElement, scroller.scrollTop]).toEqual([document.body, 20_000]);
});
