import { cutText } from "../../shared/cut-text";
import { isDataImage } from "../../shared/data-image";
import { objectOf } from "../../shared/json";

/** What the display window shows across its top in place of the maker's name and crest. */
export interface Advertisement {
  /** A PNG or JPEG picture as a data address; empty when there is none. */
  logo: string;
  /** At most two lines, like `right`. */
  left: string;
  right: string;
}

const LONGEST_LOGO = 1_800_000;
const LONGEST_LINE = 120;
const MOST_LINES = 2;

/** Control characters other than tab and line feed. */
const CONTROLS = /[\u0000-\u0008\u000b\u000c\u000e-\u001f]/g;

export function sanitizeAdvertisement1950(value: unknown): Advertisement {
  const { logo, left, right } = objectOf(value);
  return {
    logo: isDataImage(logo, ["png", "jpeg"], LONGEST_LOGO) ? logo : "",
    left: sanitizeAdvertisementText1950(left),
    right: sanitizeAdvertisementText1950(right),
  };
}

export function sanitizeAdvertisementText1950(value: unknown): string {
  if (typeof value !== "string") return "";
  const lines = value.replace(/\r\n?/g, "\n").replace(CONTROLS, "").split("\n");
  return lines
    .slice(0, MOST_LINES)
    .map((line) => cutText(line, LONGEST_LINE))
    .join("\n")
    .trim();
}

/** Whether there is anything to show; the maker's own header stands otherwise. */
export function hasAdvertisement1950({ logo, left, right }: Advertisement): boolean {
  return logo !== "" || left.trim() !== "" || right.trim() !== "";
}
