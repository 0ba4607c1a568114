import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { KFNative } from "../../../../shared/bridge";
import { readLanguageChoice3000 } from "./language-choice";
import { FirstLanguageGate3000 } from "./language-gate";

const KEY = "kf-preferences";
const confirmLanguage3000 = vi.fn<KFNative["confirmLanguage3000"]>();
let root: Root;

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement("div")));
  confirmLanguage3000.mockReset().mockReturnValue(true);
});
afterEach(() => {
  flushSync(() => root.unmount());
  localStorage.clear();
  delete window.KFNative;
});

/** Opens the page of a program whose setup recorded the given language. */
function start(language: string, confirmed: boolean): void {
  const appInfo = () => JSON.stringify({ languageBootstrap: { language, confirmed } });
  window.KFNative = { appInfo, confirmLanguage3000 };
  flushSync(() => root.render(<FirstLanguageGate3000>the interface</FirstLanguageGate3000>));
}

const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
const shown = () => document.body.textContent?.trim();
const stored = () => JSON.parse(localStorage.getItem(KEY) ?? "null");

test("a stored language starts the interface at once and writes nothing", () => {
  localStorage.setItem(KEY, '{"lang":"fr","theme":"red"}');
  start("en", true);
  expect([shown(), document.documentElement.lang, stored()]).toEqual([
    "the interface",
    "fr",
    { lang: "fr", theme: "red" },
  ]);
  expect(confirmLanguage3000).toHaveBeenCalledExactlyOnceWith("fr");
});

test("the language of the setup program is taken over without a question", () => {
  start("en-GB", true);
  expect([shown(), stored()]).toEqual(["the interface", { lang: "en", languageConfirmed3000: true }]);
});

test("the user chooses a language, and keeps all other settings", async () => {
  localStorage.setItem(KEY, '{"lang":"it","theme":"red"}');
  start("nl", false);
  expect(shown()).toContain("Taal kiezen");
  await press("Русский");
  expect(shown()).toContain("Выбор языка");
  expect(confirmLanguage3000).not.toHaveBeenCalled();
  await press("Продолжить");
  expect([shown(), stored()]).toEqual([
    "the interface",
    { lang: "ru", languageConfirmed3000: true, theme: "red" },
  ]);
});

test("a start that the host refuses can be tried again", async () => {
  confirmLanguage3000.mockReturnValueOnce(false);
  start("de", true);
  expect(shown()).toContain("Klangfach konnte noch nicht gestartet werden.");
  await press("Erneut versuchen");
  expect(shown()).toBe("the interface");
});

test("a language that can't be stored isn't told to the host", async () => {
  start("de", false);
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await press("Weiter");
  expect(shown()).toContain("Die Sprache konnte nicht gespeichert werden.");
  expect(confirmLanguage3000).not.toHaveBeenCalled();
  full.mockRestore();
  await press("Weiter");
  expect(shown()).toBe("the interface");
});

test("an unknown language of the setup program is no choice", () => {
  const unknown = { language: "xx", confirmed: true } as never;
  expect(readLanguageChoice3000(unknown, "pt-BR")).toEqual({
    language: "pt",
    saved: false,
    confirmed: false,
  });
  expect(readLanguageChoice3000(undefined, "it-IT")).toEqual({
    language: "de",
    saved: false,
    confirmed: false,
  });
});
