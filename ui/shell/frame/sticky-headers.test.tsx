/*
 * Draws a page and a dialog with rows of fixed heights and reads back the offsets that the hook
 * writes as style variables. One test goes through the hook's life in order: first measuring, a
 * row that grows, a change of page, and the unmount.
 */
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { waitUntil } from "../../../shared/testing/wait";
import type { AppPageId } from "../root/navigation";
import { useStickyHeaders1602 } from "./sticky-headers";

function Screen({ page }: { page: AppPageId }) {
  useStickyHeaders1602(page);
  // The hook looks for page rows only inside .subpage-main, so "collection", drawn with
  // .search-main, has none.
  const subpage = page === "statistics";
  return (
    <>
      <main className={subpage ? "subpage-main" : "search-main"}>
        <section>
          <div className="page-head" style={{ height: 50 }} />
          <p />
        </section>
        <div className="tabs" style={{ height: 30 }} />
      </main>
      <div className="dialog">
        <div className="dialog-head" style={{ height: 40 }} />
        <header hidden />
        <p />
        <div className="tabs" style={{ height: 36 }} />
      </div>
    </>
  );
}

test("head rows stack below each other, and follow when one grows", async () => {
  const box = document.body.appendChild(document.createElement("div"));
  const root = createRoot(box);
  const show = (page: AppPageId) => flushSync(() => root.render(<Screen page={page} />));
  // A row carries one of the two variables, so the other reads as an empty string and falls
  // through. The offsets come in document order, page before dialog.
  const tops = () =>
    [...box.querySelectorAll<HTMLElement>("[data-sticky-head1602], [data-sticky-dialog1602]")].map(
      ({ style }) => style.getPropertyValue("--head-top1602") || style.getPropertyValue("--dialog-top1602"),
    );
  show("statistics");
  // The page's tabs start below its 50px head, the dialog's below its 40px head. The hidden header
  // has no box, so it is skipped and adds nothing.
  await expect.poll(tops).toEqual(["0px", "50px", "0px", "40px"]);
  const head = box.querySelector<HTMLElement>(".dialog-head");
  if (head) head.style.height = "60px";
  window.dispatchEvent(new Event("resize"));
  await waitUntil(() => tops().at(-1) === "60px");
  show("collection");
  await expect.poll(tops).toEqual(["0px", "60px"]);
  flushSync(() => root.unmount());
  expect(tops()).toEqual([]);
  box.remove();
});
