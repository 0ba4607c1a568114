import { readStored, writeStored } from "../base/storage";

/** How music lists mark where a recording lies: a coloured dot after the title, or the title's own colour. */
export type SourceDisplay = "point" | "text";

export const SOURCE_DISPLAY_KEY = "kf-source-display1973";

/** Stores the value, if there is one, and hands the one that counts to the lists through the root element. */
export function applySourceDisplay1973(value?: SourceDisplay): SourceDisplay {
  if (value) writeStored(SOURCE_DISPLAY_KEY, value);
  const applied = value ?? (readStored(SOURCE_DISPLAY_KEY) === "text" ? "text" : "point");
  document.documentElement.dataset.sourceDisplay1973 = applied;
  return applied;
}
