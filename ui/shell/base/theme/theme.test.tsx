import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterAll, beforeAll, expect, test } from "vitest";
import { page } from "vitest/browser";
import { SamplePage } from "./testing/sample";
import "./theme.css";
import { blackInks, themeNames } from "../../../../records/settings/theme-names";

let root: Root;
const { dataset } = document.documentElement;

beforeAll(() => {
  const place = document.body.appendChild(document.createElement("div"));
  root = createRoot(place);
  flushSync(() => root.render(<SamplePage />));
});
afterAll(async () => {
  root.unmount();
  await page.viewport(1200, 850);
});

const looks = themeNames.flatMap((theme) =>
  (theme === "black" ? blackInks : (["white"] as const)).map((ink) => ({ theme, ink })),
);

test.each(looks)("$theme with the ink $ink is easy to read", ({ theme, ink }) => {
  dataset.theme = theme;
  dataset.blackInk = ink;
  expect([...weakTexts(), ...weakControls(), ...weakFocusRings()]).toEqual([]);
});

test("the smallest window cuts nothing off and keeps controls big enough to hit", async () => {
  await page.viewport(370, 620);
  const small = [...document.querySelectorAll("button, select, textarea, .choice, .field > input")]
    .filter((element) => element.getBoundingClientRect().height < 32)
    .map(nameOf);
  expect({ width: document.documentElement.scrollWidth, small }).toEqual({ width: 370, small: [] });
});

/** Texts below 4.5 : 1 against what lies behind them. */
function weakTexts(): string[] {
  const faults: string[] = [];
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const element = text.parentElement;
    if (!element || !text.textContent?.trim() || element.closest(":disabled, style, script")) continue;
    const ratio = lowestContrast(getComputedStyle(element).color, backgroundsOf(element));
    if (ratio < 4.5) faults.push(`${nameOf(element)} ${ratio.toFixed(2)}`);
  }
  return faults;
}

/** Controls whose outline and surface both stay below 3 : 1 against their surroundings. */
function weakControls(): string[] {
  const faults: string[] = [];
  const controls =
    "button:not(.icon, .flat, .sign, .list-row, .tabs *, .segments *, :disabled), .segments, select, textarea";
  for (const element of document.querySelectorAll(`${controls}, input:not([type="range"])`)) {
    const around = backgroundsOf(element.parentElement);
    const outline = lowestContrast(getComputedStyle(element).borderTopColor, around);
    const surface = Math.min(...backgroundsOf(element).map((colour) => lowestContrast(colour, around)));
    if (Math.max(outline, surface) < 3) faults.push(`${nameOf(element)} ${outline.toFixed(2)}`);
  }
  return faults;
}

function weakFocusRings(): string[] {
  const style = getComputedStyle(document.documentElement);
  const surfaces = ["--page", "--panel", "--raised", "--selected", "--header-from", "--header-to"];
  return surfaces.filter(
    (surface) => lowestContrast(style.getPropertyValue("--focus"), [style.getPropertyValue(surface)]) < 3,
  );
}

/** The colours that an element stands on: one, or the stops of a gradient. */
function backgroundsOf(element: Element | null): string[] {
  for (let layer = element; layer; layer = layer.parentElement) {
    const { backgroundColor, backgroundImage } = getComputedStyle(layer);
    if (backgroundColor !== "rgba(0, 0, 0, 0)") return [backgroundColor];
    const stops = backgroundImage.match(/rgb\([^)]*\)/g);
    if (stops) return stops;
  }
  return ["rgb(255, 255, 255)"];
}

function lowestContrast(colour: string, backgrounds: string[]): number {
  return Math.min(
    ...backgrounds.map((background) => {
      const [light = 0, dark = 0] = [luminance(colour), luminance(background)].sort((a, b) => b - a);
      return (light + 0.05) / (dark + 0.05);
    }),
  );
}

function luminance(colour: string): number {
  const channels = colour.startsWith("#")
    ? (colour.match(/[0-9a-f]{2}/gi) ?? []).map((channel) => Number.parseInt(channel, 16))
    : (colour.match(/\d+/g) ?? []).map(Number);
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => {
    const value = channel / 255;
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function nameOf(element: Element): string {
  return `${element.tagName.toLowerCase()}.${element.className} "${element.textContent?.trim().slice(0, 20)}"`;
}
