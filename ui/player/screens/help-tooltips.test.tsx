import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { HelpTooltips1602 } from "./help-tooltips";
import "./help-tooltips.css";

let root: Root;

/** Draws the button anew for each title. */
const draw = (title: string) =>
  flushSync(() =>
    root.render(
      <>
        <HelpTooltips1602 enabled />
        <button key={title} type="button" data-help1602="Spielt den Titel." aria-describedby="more">
          <b>Play</b>
        </button>
        <button type="button" data-help1602={"Ein langer Text. ".repeat(60)} className="low">
          Low
        </button>
      </>,
    ),
  );

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
  draw("Abendrot");
});

afterEach(() => {
  flushSync(() => root.unmount());
  document.body.replaceChildren();
  vi.useRealTimers();
});

const tooltip = () => document.querySelector<HTMLElement>("[role=tooltip]");
const buttons = () => [...document.querySelectorAll("button")] as HTMLElement[] as [HTMLElement, HTMLElement];
const point = (type: string, target: Element, relatedTarget: Element | null = null) =>
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, relatedTarget }));

test("help shows after two seconds of rest and goes with the pointer, a press, Escape or scrolling", () => {
  vi.useFakeTimers();
  const [play] = buttons();
  const word = play.firstElementChild as Element;
  point("pointermove", word);
  vi.advanceTimersByTime(1900);
  point("pointerout", word);
  vi.advanceTimersByTime(2000);
  expect(tooltip()).toBeNull();

  const rest = () => {
    point("pointerout", word);
    point("pointermove", word);
    vi.advanceTimersByTime(2000);
    expect(tooltip()?.textContent).toBe("Spielt den Titel.");
  };
  rest();
  expect(play.getAttribute("aria-describedby")).toBe(`more ${tooltip()?.id}`);
  point("pointerout", play, tooltip());
  expect(tooltip()).not.toBeNull();
  point("pointerout", play, document.body);
  expect([tooltip(), play.getAttribute("aria-describedby")]).toEqual([null, "more"]);
  rest();
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  expect(tooltip()).toBeNull();
  rest();
  play.dispatchEvent(new Event("scroll"));
  expect(tooltip()).toBeNull();
  point("pointermove", word);
  point("pointerdown", word);
  point("pointermove", play);
  vi.advanceTimersByTime(2000);
  expect(tooltip()).toBeNull();
});

test("help goes with its control, and none comes for what a list brings below the resting pointer", async () => {
  const [play] = buttons();
  await userEvent.hover(play);
  await expect.poll(tooltip).not.toBeNull();
  draw("Bergsee");
  await expect.poll(tooltip).toBeNull();
  await new Promise((resolve) => setTimeout(resolve, 2200));
  expect(tooltip()).toBeNull();
});

test("the keyboard gets help at once, and a long text scrolls beside its control, not over it", async () => {
  const [play, low] = buttons();
  await userEvent.click(play);
  expect(tooltip()).toBeNull();
  Object.assign(low.style, { position: "fixed", bottom: "20px", right: "20px" });
  // A screen reader hears the help with the control, and no change afterwards.
  const described: (string | null)[] = [];
  low.addEventListener("focus", () => described.push(low.ariaDescription));
  await userEvent.tab();
  described.push(low.ariaDescription);
  expect(described).toEqual([low.dataset.help1602, low.dataset.help1602]);
  expect(low.hasAttribute("aria-describedby")).toBe(false);
  const box = tooltip() as HTMLElement;
  expect(box.getBoundingClientRect()).toMatchObject({ left: innerWidth - 370, top: innerHeight - 155 });
  expect(box.getBoundingClientRect().bottom).toBeLessThan(low.getBoundingClientRect().top);
  box.scrollTop = 50;
  box.dispatchEvent(new Event("scroll"));
  expect(tooltip()).toBe(box);
});
