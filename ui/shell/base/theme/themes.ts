/** How the colour themes are offered; their colours stand in themes.css. */
import type { BlackInk, ThemeName } from "../../../../records/settings/theme-names";

interface Swatch<Id> {
  id: Id;
  /** A CSS background. */
  sample: string;
}

/** In the order in which they are offered. */
export const themeSwatches1605: readonly Swatch<ThemeName>[] = [
  { id: "blue", sample: "#1685ff" },
  { id: "green", sample: "#20dc78" },
  { id: "red", sample: "#ff354f" },
  { id: "graphite", sample: "#343943" },
  { id: "white", sample: "#fff" },
  { id: "soft", sample: "#e5e8ed" },
  { id: "black", sample: "#000" },
  { id: "orange", sample: "#ff8b25" },
  { id: "rainbow", sample: "linear-gradient(135deg, #ff385a, #ffc342, #34d985, #42a8ff, #b070ff)" },
  { id: "blueviolet", sample: "linear-gradient(140deg, #23294f, #52439f)" },
];

/** Also the colours in which their buttons are drawn. */
export const inkColours1605: readonly Swatch<BlackInk>[] = [
  { id: "red", sample: "#ff6275" },
  { id: "blue", sample: "#60b3ff" },
  { id: "green", sample: "#52ed99" },
  { id: "white", sample: "#f4f7fc" },
];

/** On these, dark drawings (the crest) show; on all others light ones. */
export function isLightTheme(theme: ThemeName): boolean {
  return theme === "white" || theme === "soft";
}
