/** The last picture of the window: the next start shows it until the page's program is there, which then draws the same. */
import { isPlainRecord } from "../../../shared/json";
import { PASSING, readStored, writeStored } from "./storage";

const KEY = `${PASSING}picture`;
const LONGEST = 500_000;

interface Picture {
  html: string;
  /** Language and appearance, which the page's root element tells. */
  attributes: Record<string, string>;
  /** The program that drew it, and the stored texts from which it did so. */
  program: string;
  texts: Record<string, string | null>;
}

/** Keeps the picture for as long as the texts with these names stay as they are. */
export function keepPicture(picture: Element, names: readonly string[]): void {
  const { attributes } = document.documentElement;
  const appearance = [...attributes].filter(({ name }) => name === "lang" || name.startsWith("data-"));
  const text = JSON.stringify({
    html: picture.outerHTML,
    attributes: Object.fromEntries(appearance.map(({ name, value }) => [name, value])),
    program: programAddress(),
    texts: Object.fromEntries(names.map((name) => [name, readStored(name)])),
  } satisfies Picture);
  if (text.length <= LONGEST) writeStored(KEY, text);
}

/** Whether there is a picture that still holds. */
export function hasPicture(): boolean {
  return readPicture() !== undefined;
}

/** Fills the element with the last picture. Gives false when there is none that still holds. */
export function showPicture(element: Element): boolean {
  const picture = readPicture();
  if (!picture) return false;
  for (const [name, value] of Object.entries(picture.attributes)) {
    document.documentElement.setAttribute(name, value);
  }
  element.innerHTML = picture.html;
  return true;
}

export function programAddress(): string {
  return document.querySelector<HTMLLinkElement>("link[rel=preload]")?.href ?? "";
}

function readPicture(): Picture | undefined {
  try {
    const picture: unknown = JSON.parse(readStored(KEY) ?? "null");
    return isPicture(picture) && isStillSo(picture) ? picture : undefined;
  } catch {
    return undefined;
  }
}

function isPicture(value: unknown): value is Picture {
  return isPlainRecord(value) && isPlainRecord(value.texts) && isPlainRecord(value.attributes);
}

function isStillSo({ program, texts }: Picture): boolean {
  return (
    program === programAddress() && Object.entries(texts).every(([name, text]) => readStored(name) === text)
  );
}
