import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { CardButton } from "./card";

test("a card that was opened by the keyboard closes when the keyboard goes on behind it", async () => {
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  onTestFinished(() => flushSync(() => root.unmount()));
  flushSync(() =>
    root.render(
      <>
        <CardButton id="order" field={1} className="flat" label="open">
          <input aria-label="first" />
          <input aria-label="second" />
        </CardButton>
        <button type="button">behind</button>
      </>,
    ),
  );
  const isOpen = () => document.querySelector("#order:popover-open") !== null;
  const focused = () =>
    document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent;

  await userEvent.keyboard("{Tab}{Enter}{Tab}{Tab}");
  expect([focused(), isOpen()]).toEqual(["second", true]);
  await userEvent.keyboard("{Tab}");
  expect([focused(), isOpen()]).toEqual(["behind", false]);
});
