import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { Modal } from "../base/dialog";
import { RootContext } from "../root/context";
import { startTestRoot } from "../root/testing/start-root";
import { Notices } from "./notices";
import "../base/theme/theme.css";

test("a success is told over the page and its dialogs, and moves neither", async () => {
  const { root, stop } = await startTestRoot();
  const view = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    view.render(
      <RootContext value={root}>
        <main className="page">
          <Notices page="collection" />
          <p>page</p>
        </main>
        <Modal title="dialog" />
      </RootContext>,
    ),
  );
  const place = () => document.querySelector("main > p")?.getBoundingClientRect().top;
  const before = place();
  flushSync(() => root.showNotice("Gespeichert"));
  const notice = document.querySelector("[role=status]") as Element;
  const { left, top, width, height } = notice.getBoundingClientRect();
  expect(place()).toBe(before);
  expect(notice.contains(document.elementFromPoint(left + width / 2, top + height / 2))).toBe(true);
  flushSync(() => view.unmount());
  stop();
});
