import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { ignoreSecondClicks } from "./second-clicks";

let stop: () => void;
beforeEach(() => {
  stop = ignoreSecondClicks(document);
});
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

test("a double click doesn't press what its first click brought, and works as two on one control", async () => {
  const pressed: string[] = [];
  document.body.innerHTML = "<button>Open</button><label><input type=checkbox> Tick</label>";
  const [open, label] = document.body.children as unknown as [HTMLElement, HTMLElement];
  document.body.addEventListener("click", ({ target }) => {
    pressed.push((target as HTMLElement).textContent ?? "");
    if (target === open)
      open.replaceWith(Object.assign(document.createElement("button"), { textContent: "Delete" }));
  });
  await userEvent.dblClick(open);
  expect(pressed).toEqual(["Open"]);

  const remove = document.querySelector("button") as HTMLElement;
  await userEvent.click(remove);
  await userEvent.dblClick(remove);
  expect(pressed).toEqual(["Open", "Delete", "Delete", "Delete"]);

  // It would open its window twice.
  const link = Object.assign(document.createElement("a"), { href: "#", textContent: "Manual" });
  document.body.append(link);
  await userEvent.dblClick(link);
  expect(pressed.filter((text) => text === "Manual")).toHaveLength(1);

  const box = label.querySelector("input") as HTMLInputElement;
  await userEvent.click(label);
  expect(box.checked).toBe(true);
  await userEvent.dblClick(label);
  expect(box.checked).toBe(true);
});
