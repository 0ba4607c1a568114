import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { formatMinutesSeconds } from "../base/format-minutes";
import { applySourceDisplay1973 } from "../preferences/source-display";
import { RootContext } from "../root/context";
import { startTestRoot, type TestRoot } from "../root/testing/start-root";
import { AppearancePage } from "./appearance-page";
import { CountersPage } from "./counters-page";
import { MediaKindsPage } from "./media-kinds-panel";
import { VoicePage } from "./voice-page";

let program: TestRoot;
let view: ReactRoot;
beforeEach(async () => {
  program = await startTestRoot();
  view = createRoot(document.body.appendChild(document.createElement("div")));
});
afterEach(() => {
  flushSync(() => view.unmount());
  program.stop();
});

const show = (content: ReactNode) =>
  flushSync(() => view.render(<RootContext value={program.root}>{content}</RootContext>));
const button = (name: string) => page.getByRole("button", { name });
const box = (name: string) => page.getByRole("checkbox", { name });
const preferences = () => program.root.state.get().preferences;

test("colours change at once, and the black theme keeps its ink while another one shows", async () => {
  show(<AppearancePage />);
  await button("Schwarz").click();
  await page.getByRole("group", { name: "Schrift und Rahmen auf Schwarz" }).getByText("Grün").click();
  expect(document.documentElement.dataset).toMatchObject({ theme: "black", blackInk: "green" });
  await button("Weiß blendfrei").click();
  expect(document.body.textContent).not.toContain("Schrift und Rahmen auf Schwarz");
  expect(preferences()).toMatchObject({ theme: "soft", blackInk: "green" });
});

test("each switch of the page stores its own setting", async () => {
  show(<AppearancePage />);
  const switches = ["Feldnummern anzeigen", "Am 31. Oktober", "Besuche von Krallmor", "Tiefes Grollen"];
  for (const name of [...switches, "Cover anzeigen"]) await box(name).click();
  expect(preferences()).toMatchObject({
    fieldNumbers: true,
    halloween: true,
    krallmorMode2000: "normal",
    krallmorGrowl1980: false,
    covers: true,
  });
  await page.getByRole("combobox", { name: "Sprache" }).selectOptions("Ελληνικά");
  expect(preferences().lang).toBe("el");
});

test("one kind of media always stays visible", async () => {
  program.root.savePreference("visibleKinds", ["MC", "MD"]);
  show(<MediaKindsPage />);
  await box("MD").click();
  await expect.element(box("MC")).toBeDisabled();
  await box("CD").click();
  expect(preferences().visibleKinds).toEqual(["CD", "MC"]);
});

test("the voice module is switched on, and its test speaks", async () => {
  const speakRequest = vi.fn();
  window.KFNative = { speakRequest };
  show(<VoicePage />);
  const pause = page.getByRole("combobox", { name: "Pause vor der Sprachaufnahme" });
  for (const off of [box("Stellplatz beim Öffnen"), pause, button("Ansage testen")]) {
    await expect.element(off).toBeDisabled();
  }
  await box("Sprachmodul").click();
  await pause.selectOptions("1,5 s");
  await box("Stellplatz beim Öffnen").click();
  expect(preferences()).toMatchObject({ pause: 1500, autoSpeak: false });
  await button("Ansage testen").click();
  expect(speakRequest.mock.lastCall?.slice(0, 2)).toEqual([
    "Klangfach ist bereit. Nenne einen Interpreten, ein Album oder ein Lied.",
    "de-DE",
  ]);
  await button("Ansage stoppen").click();
  await expect.element(button("Ansage testen")).toBeEnabled();
  expect(program.root.state.get().errorText).toBe("");
});

test("counter readings of cassettes and of tapes are shown apart", async () => {
  show(<CountersPage />);
  await box("Anfangszählerstände für TB").click();
  expect(preferences()).toMatchObject({ counterMC: false, counterTB: true });
});

test("the music lists learn how to mark their sources", async () => {
  localStorage.setItem("kf-source-display1973", "TEXT");
  show(<AppearancePage />);
  const { dataset } = document.documentElement;
  expect(dataset.sourceDisplay1973).toBe("point");
  await page.getByRole("combobox", { name: "Quellenanzeige" }).selectOptions("Textfarbe");
  expect([dataset.sourceDisplay1973, applySourceDisplay1973()]).toEqual(["text", "text"]);
});

test("times are shown in begun seconds", () => {
  const times = [undefined, -5, 0, 1, 59_999, 61_000, 3_600_000].map((time) => formatMinutesSeconds(time));
  expect(times).toEqual(["0:00", "0:00", "0:00", "0:01", "1:00", "1:01", "60:00"]);
});
