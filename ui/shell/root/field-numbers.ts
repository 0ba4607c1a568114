/** By which page and which label a control is told from all others, whatever the language. */
import type { AppPageId } from "./navigation";

/** The sections of the pages; what has none belongs to 8.1. */
export const fieldSectionNumbers1988: Readonly<Partial<Record<AppPageId, string>>> = {
  home: "0.1",
  menu: "1.1",
  settings: "2.0",
  appearance: "2.1",
  media1200: "2.2",
  voice: "2.3",
  service: "2.4",
  "menu-system": "2.5",
  advertisement1950: "2.6",
  "menu-data": "3.0",
  backup: "3.1",
  "menu-import-export": "3.2",
  "menu-transfer": "3.3",
  paths1950: "3.4",
  sync: "3.5",
  exchange1020: "3.6",
  import1010: "3.7",
  export: "3.8",
  "menu-collection": "4.0",
  collection: "4.1",
  "media-overview": "4.2",
  catalog: "4.3",
  statistics: "4.4",
  print: "4.5",
  player: "5.1",
  music: "5.2",
  "menu-help": "6.0",
  help: "6.1",
  history1010: "6.2",
  about: "6.3",
  update1020: "7.2",
};

export const fieldSection = (page: AppPageId): string => fieldSectionNumbers1988[page] ?? "8.1";

const NO_LABEL = "input, select, textarea, svg, small, code, output, .menu-entry-number1203";

/** What a control is called on the screen. What follows a dot tells its copies apart. */
export function fieldLabelText1988(control: Element): string {
  const named = control.getAttribute("aria-label") || control.getAttribute("placeholder");
  if (named) return named.split(" · ")[0] ?? "";
  const copy = control.cloneNode(true) as Element;
  for (const part of copy.querySelectorAll(NO_LABEL)) part.remove();
  return copy.textContent ?? "";
}
