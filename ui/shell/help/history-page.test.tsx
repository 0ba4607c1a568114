/*
 * Draws the history without a root, with language and translation passed in directly, and compares
 * its paragraphs with what historyEntries gives for the same choice.
 */
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { historyEntries } from "../../../texts/history";
import { createTranslateText } from "../../../texts/translate";
import { DevelopmentHistory1010 } from "./history-page";

let view: Root;
beforeEach(() => {
  view = createRoot(document.body.appendChild(document.createElement("div")));
});
afterEach(() => flushSync(() => view.unmount()));

/**
 * Without a key, a second call updates the drawn component, so the chosen product and length
 * survive a change of language.
 */
const open = (lang: "de" | "el") =>
  flushSync(() => view.render(<DevelopmentHistory1010 lang={lang} tr={createTranslateText(() => lang)} />));
const shown = () => Array.from(document.querySelectorAll("li p"), (text) => text.textContent);

test("product and length are chosen apart, and another language tells the same", async () => {
  open("de");
  expect(shown()).toEqual(historyEntries("diz", 0).map(({ text }) => text.de));
  await page.getByRole("button", { name: "Ausführlich" }).click();
  await page.getByRole("button", { name: "KF · Android" }).click();
  open("el");
  // The third button has index 2, hence level 2. Its entries now come in Greek, and the link ends
  // in "EL".
  expect(shown()).toEqual(historyEntries("kf", 2).map(({ text }) => text.el));
  expect(document.querySelector("a")?.getAttribute("href")).toBe("/history/KF-Historie-1010-EL.txt");
});
