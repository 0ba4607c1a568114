import { useState } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import "../../shell/base/theme/theme.css";
import { InlineAutocomplete, type InlineAutocompleteProps } from "./inline-autocomplete";

const OPTIONS = ["Abba", "Abbey", "Αλεξίου", "Ein sehr langer Name, der in kein Feld dieser Breite passt"];

let root: Root;
let passedOn: string[];
beforeEach(() => {
  passedOn = [];
  root = createRoot(document.body.appendChild(document.createElement("div")));
});
afterEach(() => {
  flushSync(() => root.unmount());
  document.body.replaceChildren();
});

function Form(props: Partial<InlineAutocompleteProps>) {
  const [value, setValue] = useState("");
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a dialog that hears what its fields pass on
    <div onKeyDown={({ key }) => passedOn.push(key)}>
      <InlineAutocomplete
        value={value}
        onValueChange={setValue}
        options={OPTIONS}
        aria-label="first"
        aria-describedby="hint"
        {...props}
      />
      <button type="button">plain</button>
      <button type="button" data-autocomplete-submit>
        <span>submit</span>
      </button>
      <input aria-label="second" />
    </div>
  );
}

function open(props: Partial<InlineAutocompleteProps> = {}): HTMLInputElement {
  flushSync(() => root.render(<Form {...props} />));
  const input = find<HTMLInputElement>("[aria-label=first]");
  input.focus();
  return input;
}
const find = <Found extends HTMLElement>(selector: string) =>
  document.querySelector<Found>(selector) as Found;
const greyed = () => find(".inline-completion-text")?.lastElementChild?.lastChild?.textContent ?? "";

test.each<[keys: string, shown: string, greyed: string, change?: Partial<InlineAutocompleteProps>]>([
  ["ab", "ab", "ba"],
  ["ABB", "ABB", "a"],
  ["αλ", "αλ", "εξίου"],
  ["abba", "abba", ""],
  ["  ", "  ", ""],
  ["ab{Tab}", "Abba", ""],
  ["ab{Shift>}{Tab}{/Shift}", "ab", ""],
  ["ab{Enter}", "Abba", ""],
  ["ab{ArrowRight}", "ab", "ba"],
  ["ab{Enter}", "ab", "ba", { implicitAccept: false }],
  ["ab{ArrowRight}", "Abba", "", { implicitAccept: false }],
  ["ab{Tab}", "Abba", "", { implicitAccept: false }],
  ["abb{Backspace}", "ab", ""],
  ["abb{Backspace}b", "abb", "a"],
  ["ab{Escape}", "ab", ""],
  ["ab{Escape}b", "abb", "a"],
  ["ab{ArrowLeft}", "ab", ""],
  ["ab{ArrowLeft}{End}", "ab", "ba"],
  ["ab{Shift>}{Home}{/Shift}", "ab", ""],
])("%s gives %s and offers %s", async (keys, shown, rest, change) => {
  const input = open(change);
  await userEvent.keyboard(keys);
  await expect.poll(greyed).toBe(rest);
  expect({ shown: input.value, spoken: find("[role=status]").textContent }).toEqual({
    shown,
    spoken: rest ? OPTIONS.find((option) => option.endsWith(rest)) : "",
  });
  expect(input.getAttribute("aria-describedby")?.split(" ")).toHaveLength(rest ? 2 : 1);
});

test.each([
  ["[aria-label=second]", true, "Abba"],
  ["[data-autocomplete-submit] span", true, "Abba"],
  ["button", true, "ab"],
  ["[aria-label=second]", false, "ab"],
])(
  "leaving by a click on %s, with implicit acceptance %s, leaves %s",
  async (target, implicitAccept, left) => {
    const input = open({ implicitAccept });
    await userEvent.keyboard("ab");
    await userEvent.click(find(target));
    expect(input.value).toBe(left);
  },
);

test("Escape drops an offer before it reaches anything around the field", async () => {
  open();
  await userEvent.keyboard("ab{Escape}{Escape}");
  expect(passedOn).toEqual(["a", "b", "Escape"]);
});

test("nothing is offered or accepted while an input method composes", async () => {
  const input = open();
  await userEvent.keyboard("ab");
  input.dispatchEvent(new CompositionEvent("compositionstart", { bubbles: true }));
  await expect.poll(greyed).toBe("");
  await userEvent.keyboard("{Enter}{Escape}");
  expect({ value: input.value, passedOn }).toEqual({ value: "ab", passedOn: ["a", "b", "Enter"] });
  input.dispatchEvent(new CompositionEvent("compositionend", { bubbles: true }));
  await expect.poll(greyed).toBe("ba");
});

test("the greyed rest begins where the typed text ends, in a narrow field too", async () => {
  const style = { width: 120, padding: "4px 20px", fontSize: 20, letterSpacing: 2 };
  const input = open({ style });
  for (const typed of ["Ein", " sehr langer N"]) {
    await userEvent.keyboard(typed);
    await expect.poll(greyed).not.toBe("");
    await new Promise(requestAnimationFrame);
    const rest = document.createRange();
    rest.selectNodeContents(find(".inline-completion-text").lastElementChild?.lastChild as Node);
    const gap = rest.getBoundingClientRect().left - endOfText(input);
    expect(Math.abs(gap)).toBeLessThan(1);
  }
  expect(input.scrollLeft).toBeGreaterThan(50);
});

/** Where the caret stands behind the text. */
function endOfText(input: HTMLInputElement): number {
  const style = getComputedStyle(input);
  const pen = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;
  pen.font = style.font;
  pen.letterSpacing = style.letterSpacing;
  const start = input.getBoundingClientRect().left + Number.parseFloat(style.paddingLeft) + input.clientLeft;
  return start + pen.measureText(input.value).width - input.scrollLeft;
}
