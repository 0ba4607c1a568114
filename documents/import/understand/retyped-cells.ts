/**
 * Spreadsheet programs take texts of a text table for numbers, dates, times and truth values, and save these in their
 * own way: "0047" as 47, "1-2" as "01. Feb", "true" as "WAHR". Nobody has changed anything then.
 */
import { foldText } from "../../../shared/text";
import { unguardCell } from "./fields";
import { isSameDate, isSameTime } from "./retyped-times";

/** Whether the second text, found in a table, says what the first does. */
export type SameText = (original: string, found: string) => boolean;

export function sameTextIn({ isRetyped = false }: { isRetyped?: boolean }): SameText {
  return isRetyped ? couldBecome : isSameText;
}

const isSameText: SameText = (original, found) =>
  original === found || plainText(original) === plainText(found);

/** Whether a program could have made the second text of the first; what no program writes is from a person. */
export function couldBecome(original: string, found: string): boolean {
  return (
    isSameText(original, found) ||
    plainText(original) === plainText(unguardCell(found, true)) ||
    isSameTruth(original, found) ||
    isSameNumber(original, found) ||
    isSameTime(original, found) ||
    isSameDate(original, found)
  );
}

/** Without what tables don't keep: how lines end, tabs, and characters that XML can't hold. */
export function plainText(text: string): string {
  return SPECIAL.test(text)
    ? text.replace(/\r\n?/g, "\n").replace(/[\0-\x09\x0b-\x1f\ufffe\uffff]/g, "")
    : text;
}
const SPECIAL = /[\0-\x09\x0b-\x1f\ufffe\uffff]/;

/** The most characters that a cell holds, by program. */
const FULL_CELLS: readonly number[] = [32_767, 65_535];

/** Whether a program has left out the end of a text. */
export function isCutOff(text: string): boolean {
  return FULL_CELLS.includes(text.length);
}

/** As they are written in the interface's languages. */
const truths = new Map(
  [
    ["true", "false"],
    ["wahr", "falsch"],
    ["waar", "onwaar"],
    ["vrai", "faux"],
    ["verdadero", "falso"],
    ["verdadeiro", "falso"],
    ["истина", "ложь"],
    ["αληθές", "ψευδές"],
    ["αληθής", "ψευδής"],
  ].flatMap((words) => words.map((word, index) => [foldText(word), index === 0] as const)),
);

export function readTruth(text: string): boolean | undefined {
  return truths.get(foldText(text));
}

function isSameTruth(original: string, found: string): boolean {
  const truth = readTruth(found);
  // Programs write it in capitals, and the reader of workbooks in the way of this one.
  const isWritten = found === found.toUpperCase() || found === String(truth);
  return isWritten && truth !== undefined && truth === readTruth(original);
}

const WRITTEN_NUMBER = /^-?(?:0|[1-9]\d*)(?:(?:[.,]\d*[1-9])?|(?:[.,]\d+)?E[+-]\d+)$/;
/** All that a program keeps of a number. */
const MOST_DIGITS = 15;
/** Fewer are no rounding: then a person has changed the number. */
const LEAST_ROUNDED = 9;

function isSameNumber(original: string, found: string): boolean {
  if (!WRITTEN_NUMBER.test(found)) return false;
  const number = Number(found.replace(",", "."));
  const written = found.replace(/E.*|\D/g, "");
  if (written.replace(/0+$/, "").length > MOST_DIGITS) return false;
  const digits = Math.min(MOST_DIGITS, written.length);
  const isRounded = digits >= LEAST_ROUNDED || found.includes("E");
  // Some programs round what is too long, others cut it.
  const tolerance = isRounded ? 10 ** (Math.floor(Math.log10(Math.abs(number) || 1)) + 1 - digits) : 0;
  return readNumbers(original).some(
    (value) => value === number || Math.abs(value - number) < Math.min(tolerance, Math.abs(number)),
  );
}

/** What a text may mean: each country has its own signs for fractions and thousands. */
function readNumbers(text: string): number[] {
  const bare = text
    .trim()
    .replace(/^\((.*)\)$/, "-$1")
    .replace(/^[€$£] ?| ?[€$£]$/g, "");
  const [, whole, part, parts] = /^(\d+) (\d+)\/(\d+)$/.exec(bare) ?? [];
  if (whole) return [Number(whole) + Number(part) / Number(parts)];
  const share = bare.endsWith("%") ? 100 : 1;
  const digits = bare.replace(/ ?%$/, "");
  const withoutThousands = digits.replace(/(?<=\d)[.,'’\s](?=\d{3}(?!\d))/g, "");
  return [digits, withoutThousands]
    .map((number) => number.replace(",", "."))
    .filter((number) => /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(number))
    .map((number) => Number(number) / share);
}
