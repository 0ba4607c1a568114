import { expect, test } from "vitest";
import { highlightPalette1602, highlightStyle1602 } from "./highlight";

test("the mark is readable on light, dark and grey panels", () => {
  for (const { dark, id, light } of highlightPalette1602) {
    expect(highlightStyle1602(id, "rgb(255, 255, 255)")).toEqual({ background: dark, foreground: "#ffffff" });
    expect(highlightStyle1602(id, "#000000")).toEqual({ background: light, foreground: "#111111" });
    const isLight = ["green", "yellow", "cyan"].includes(id);
    expect(highlightStyle1602(id, "rgb(120, 120, 120)").background).toBe(isLight ? light : dark);
  }
  expect(highlightStyle1602("mauve", "none")).toEqual(highlightStyle1602("green", "#ffffff"));
});
