/** The colour that marks the playing title, readable in every theme. */
import { readStored, writeStored } from "../../shell/base/storage";

export const highlightPalette1602 = [
  { id: "green", light: "#b9f58a", dark: "#215d13" },
  { id: "yellow", light: "#ffe77a", dark: "#695200" },
  { id: "orange", light: "#ffc489", dark: "#853900" },
  { id: "cyan", light: "#89eee8", dark: "#005d63" },
  { id: "pink", light: "#ffb6d8", dark: "#85264e" },
  { id: "violet", light: "#d9bdff", dark: "#5c3288" },
] as const;

const KEY = "kf-highlight1602";
export const readHighlight = (): string => readStored(KEY) ?? "green";
export const saveHighlight = (id: string): void => void writeStored(KEY, id);

function colourChannels(colour: string): number[] {
  const numbers = colour.startsWith("#")
    ? (colour.match(/[0-9a-f]{2}/gi) ?? []).map((pair) => Number.parseInt(pair, 16))
    : (colour.match(/[\d.]+/g) ?? []).map(Number);
  return numbers.length >= 3 ? numbers.slice(0, 3) : [255, 255, 255];
}

function relativeLuminance(colour: string): number {
  const [red = 0, green = 0, blue = 0] = colourChannels(colour).map((channel) => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrastRatio(a: string, b: string): number {
  const [dark = 0, light = 0] = [relativeLuminance(a), relativeLuminance(b)].sort((x, y) => x - y);
  return (light + 0.05) / (dark + 0.05);
}

export function highlightStyle1602(
  id: string,
  panelColour: string,
): { background: string; foreground: string } {
  const { dark, light } = highlightPalette1602.find((entry) => entry.id === id) ?? highlightPalette1602[0];
  const background = contrastRatio(light, panelColour) >= 3 ? light : dark;
  const isDarkText = contrastRatio("#111111", background) >= contrastRatio("#ffffff", background);
  return { background, foreground: isDarkText ? "#111111" : "#ffffff" };
}
