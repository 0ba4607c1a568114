/** Times and dates as programs write them, and the texts that they take for such. */
import { CULTURES } from "../../../shared/languages";
import { foldText } from "../../../shared/text";

const TIME = /^(\d+):([0-5]?\d)(?::([0-5]?\d))?( [AP]M)?$/;
/**
 * A time without a day, as the reader of workbooks gives it: on the day from which a workbook counts, or after it. Those of
 * 0:00 and 24:00 are whole days.
 */
const TIME_OF_CELL = /^(1899-12-31|1900-01-\d\d|1904-01-\d\d)(?:T(\d\d):(\d\d):(\d\d))?$/;

export const isCellTime = (text: string) => TIME_OF_CELL.test(text);

/** How times are typed: with seconds, or only as minutes and seconds. */
export const LONG_TIME = "0:00:00";
export const SHORT_TIME = "0:00";

interface TypedTimes {
  /** One of the two. */
  like: string;
  /** Programs have taken minutes and seconds for times of the day, and written 3:07 as 03:07:00. */
  areRetyped: boolean;
}

/** How the times of a column were typed. */
export function findTypedTimes(texts: readonly string[]): TypedTimes {
  const times = texts.flatMap((text) => {
    const time = readTime(text);
    return time?.isExact && time.isPadded ? [time] : [];
  });
  // Whoever types 4:05 types 1:02:03 as well; only 0:04:05 shows that all have seconds.
  const isLong = times.some(({ hours, seconds }) => hours === 0 && seconds > 0);
  const round = times.filter(({ seconds }) => seconds === 0);
  const hasHours = round.some(({ hours }) => hours > 0);
  return {
    like: isLong ? LONG_TIME : SHORT_TIME,
    areRetyped: !isLong && hasHours && round.length * 2 > times.length,
  };
}

interface Time {
  hours: number;
  minutes: number;
  seconds: number;
  /** Its seconds are written. */
  isExact: boolean;
  isPadded: boolean;
}

function readTime(text: string): Time | undefined {
  const [, day, ...ofCell] = TIME_OF_CELL.exec(text) ?? [];
  if (day) {
    const [hours = 0, minutes = 0, seconds = 0] = ofCell.map((part) => Number(part ?? 0));
    const start = day.startsWith("1904") ? "1904-01-01" : "1899-12-31";
    const days = (Date.parse(day) - Date.parse(start)) / 86_400_000;
    return { hours: days * 24 + hours, minutes, seconds, isExact: true, isPadded: true };
  }
  const [, hours, minutes, seconds, half] = TIME.exec(text) ?? [];
  if (!hours) return undefined;
  return {
    hours: half ? (Number(hours) % 12) + (half === " PM" ? 12 : 0) : Number(hours),
    minutes: Number(minutes),
    seconds: Number(seconds ?? 0),
    isExact: seconds !== undefined,
    isPadded: hours.length > 1,
  };
}

export function isSameTime(original: string, found: string): boolean {
  const [before, after] = [readTime(original.trim()), readTime(found)];
  if (!before || !after) return false;
  return (
    before.hours === after.hours &&
    before.minutes === after.minutes &&
    before.seconds === after.seconds &&
    // Who types 1:30:00 in place of 1:30 means another time.
    (before.isExact === after.isExact || after.isPadded)
  );
}

/**
 * A time as a person typed it into a table, where programs take 3:07 for seven past three. Another one shows whether
 * seconds were typed, too.
 */
export function typedTime(text: string, like: string): string {
  const time = readTime(text);
  if (!time || !(time.isPadded || text.endsWith("M"))) return text;
  const model = readTime(like);
  const two = (number: number) => String(number).padStart(2, "0");
  const start = `${/^0\d/.test(like) ? two(time.hours) : time.hours}:${two(time.minutes)}`;
  const isShort = !time.isExact || (time.seconds === 0 && !model?.isExact);
  return isShort ? start : `${start}:${two(time.seconds)}`;
}

/** Whether a program could have taken the first text for a date and written the second one. */
export function isSameDate(original: string, found: string): boolean {
  const [before, after] = [readDate(original), readDate(found)];
  // A program names the month or writes the whole date.
  if (!before || !after || !(after.hasWord || (after.numbers.length === 3 && /\d{4}/.test(found))))
    return false;
  const isSameForm = before.numbers.length === after.numbers.length && before.sign === after.sign;
  if (isSameForm && before.hasWord === after.hasWord) {
    return before.numbers.every((number, index) => isSamePart(number, after.numbers[index]));
  }
  const added = [...after.numbers];
  for (const number of before.numbers) {
    const place = added.findIndex((other) => isSamePart(number, other));
    if (place === -1) return false;
    added.splice(place, 1);
  }
  // It adds the first day to a month, and the current year to a day.
  return added.every((number) => number === 1 || (number > 31 && Math.max(...before.numbers) <= 31));
}

/** A year may be written without its century. */
function isSamePart(one: number, other = 0): boolean {
  return (
    one === other || (Math.max(one, other) > 99 && Math.min(one, other) < 100 && one % 100 === other % 100)
  );
}

interface DateParts {
  /** In their order, with that of the month in place of its name. */
  numbers: readonly number[];
  hasWord: boolean;
  /** Between the numbers. */
  sign: string | undefined;
}

function readDate(text: string): DateParts | undefined {
  const parts = text
    .trim()
    .replace(/T\d\d:\d\d:\d\d$/, "")
    .split(/[./-] ?| /)
    .filter(Boolean);
  const numbers = parts.map((part) =>
    /^\d{1,4}$/.test(part) ? Number(part) : (monthOf(part) ?? Number.NaN),
  );
  const words = parts.filter((part) => /\D/.test(part)).length;
  if (numbers.length < 2 || numbers.length > 3 || words > 1 || numbers.includes(Number.NaN)) return undefined;
  return { numbers, hasWord: words > 0, sign: /\d([./-])/.exec(text)?.[1] };
}

/** By their first letters. */
let months: ReadonlyMap<string, number> | undefined;

function monthOf(word: string): number | undefined {
  months ??= new Map([
    // No other word for a month is shortened within.
    ["mrz", 3],
    ...Object.values(CULTURES).flatMap((culture) =>
      // In some languages a month has another ending beside a day.
      ([{ month: "long" }, { month: "short" }, { month: "long", day: "numeric" }] as const).flatMap(
        (options) => {
          const format = new Intl.DateTimeFormat(culture, { ...options, timeZone: "UTC" });
          return Array.from({ length: 12 }, (_, index) => {
            const parts = format.formatToParts(Date.UTC(2000, index));
            const name = parts.find(({ type }) => type === "month")?.value ?? "";
            return [startOf(name), index + 1] as const;
          });
        },
      ),
    ),
  ]);
  return /^\p{L}{3,}$/u.test(word) ? months.get(startOf(word)) : undefined;
}

const startOf = (month: string) => foldText(month).slice(0, 4);
