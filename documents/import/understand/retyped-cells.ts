/**
 * Spreadsheet programs take texts of a text table for numbers, dates, times and truth values, and save these in their
 * own way: "0047" as 47, "1-2" as "01. Feb", "true" as "WAHR". Nobody has changed anything then.
 */
import { CULTURES } from "../../../shared/languages";
import { foldText } from "../../../shared/text";
import { matchImportWord, unguardCell } from "./fields";
import { isSameTime } from "./retyped-times";

/** Whether the second text, found in a table, says what the first does. */
export type SameText = (original: string, found: string) => boolean;

export function sameTextIn({ isRetyped = false }: { isRetyped?: boolean }): SameText {
  return isRetyped ? couldBecome : isSameText;
}

const isSameText: SameText = (original, found) =>
  original === found || plainText(original) === plainText(found);

/** Whether a program could have made the second text of the first; what no program writes is from a person. */
export function couldBecome(original: string, found: string): boolean {
  if ([found, unguardCell(found, true)].some((text) => isSameText(original, text))) return true;
  if (original.trim() === "" || found === "") return false;
  return [isSameTruth, isSameNumber, isSameTime, isSameDate].some((isSame) => isSame(original, found));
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

export function readTruth(text: string): boolean | undefined {
  const word = matchImportWord(text, ["true", "false"]);
  return word && word === "true";
}

function isSameTruth(original: string, found: string): boolean {
  const truth = readTruth(original);
  return truth !== undefined && truth === readTruth(found);
}

function isSameNumber(original: string, found: string): boolean {
  const [before = Number.NaN, after] = [original, found].map((text) => Number(text.replace(",", ".")));
  // Of a long number some programs show six digits, others fifteen.
  if (found.includes("E")) return [6, 15].some((digits) => Number(before.toPrecision(digits)) === after);
  return before === after && String(after) === found.replace(",", ".");
}

/** Programs name the month or write the whole date. To a month they add its first day, to a day the current year. */
function isSameDate(original: string, found: string): boolean {
  const [before = [], after = []] = [original, found].map(readDate);
  const isWritten = /\p{L}/u.test(found) || (after.length === 3 && /\d{4}/.test(found));
  if (before.length < 2 || !isWritten) return false;
  const [form, formOfFound] = [original, found].map((text) => text.replace(/\d/g, ""));
  // Day and month change their places only together with the signs between them.
  if (form === formOfFound) return before.join() === after.join();
  for (const part of before) {
    const place = after.findIndex((other) => part.endsWith(other));
    if (place === -1) return false;
    after.splice(place, 1);
  }
  return after.every((part) => part === "01" || part.length === 4);
}

/** The two or three numbers of a date; empty for another text. */
function readDate(text: string): string[] {
  const parts = text.match(/[\p{L}\p{M}]+|\d+/gu) ?? [];
  if (parts.length < 2 || parts.length > 3 || /[:,]/.test(text)) return [];
  const numbers = parts.map((part) => (/\d/.test(part) ? part.padStart(2, "0") : monthOf(part)));
  return numbers.every((number) => number !== undefined) ? numbers : [];
}

let months: readonly { name: string; number: string }[] | undefined;

function monthOf(word: string): string | undefined {
  months ??= Object.values(CULTURES).flatMap((culture) =>
    Array.from({ length: 12 }, (_, month) => ({
      name: foldText(new Date(2000, month).toLocaleDateString(culture, { month: "long" })),
      number: String(month + 1).padStart(2, "0"),
    })),
  );
  const start = foldText(word);
  // "Mrz" and "mrt" are the only ones that are shortened within.
  if (/^mr[zt]$/.test(start)) return "03";
  return start.length < 3 ? undefined : months.find(({ name }) => name.startsWith(start))?.number;
}
