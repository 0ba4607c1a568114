/** Times of songs: programs take 3:07 for seven past three, and write it as 03:07:00. */

/** As the reader of workbooks gives them: on the day from which a workbook counts, or some days after it. */
const TIME_OF_CELL = /^(?:1899-12-31|1904-01-01|1900-01-(\d\d))(?:T(\d\d):(\d\d):(\d\d))?$/;
const TIME = /^()(\d+):([0-5]?\d)(?::([0-5]?\d))?(?: ([AP])M)?$/;
const HAS_SECONDS = /:.*:/;

export const isCellTime = (text: string) => TIME_OF_CELL.test(text);

/** How times are typed: with hours, or only as minutes and seconds. */
export const LONG_TIME = "0:00:00";
export const SHORT_TIME = "0:00";

/** Like which time those of a column were typed. */
export function findTypedTimes(texts: readonly string[]): string {
  const times = texts.filter((text) => /(?:^|T)\d\d+:\d\d:\d\d/.test(text));
  // Whoever types 4:05 types 1:02:03 as well; only 0:04:05 shows that all have seconds.
  const haveSeconds = times.some((text) => /(?:^|T)00:\d\d:(?!00)/.test(text));
  const round = times.filter((text) => /:00(?: [AP]M)?$/.test(text));
  const isLong = haveSeconds || round.length * 2 < times.length;
  return (isLong && times[0]) || SHORT_TIME;
}

/** The seconds of the day at which a program sees the time; NaN for another text. */
function secondsOf(text: string): number {
  const [time, days, hours, minutes, seconds, half] = TIME_OF_CELL.exec(text) ?? TIME.exec(text) ?? [];
  if (time === undefined) return Number.NaN;
  const hour = half ? (Number(hours) % 12) + (half === "P" ? 12 : 0) : Number(hours ?? 0);
  return ((Number(days ?? 0) * 24 + hour) * 60 + Number(minutes ?? 0)) * 60 + Number(seconds ?? 0);
}

/** Programs write hours with two digits. Who types 1:30:00 in place of 1:30 means another time. */
const isWritten = (text: string) => /^\d\d/.test(text);

export function isSameTime(original: string, found: string): boolean {
  const isOfForm = isWritten(found) || HAS_SECONDS.test(original) === HAS_SECONDS.test(found);
  return isOfForm && secondsOf(original.trim()) === secondsOf(found);
}

/** A time as a person typed it into a table. Another one shows whether seconds were typed, too. */
export function typedTime(text: string, like: string): string {
  const time = secondsOf(text);
  if (Number.isNaN(time) || !isWritten(text)) return text;
  const parts = [time / 3600, (time / 60) % 60, time % 60].map((part) => String(Math.floor(part)));
  const isShort = !HAS_SECONDS.test(text) || (time % 60 === 0 && !HAS_SECONDS.test(like));
  const [hours = "", ...others] = isShort ? parts.slice(0, 2) : parts;
  const width = like.startsWith("0") ? like.indexOf(":") : 1;
  return [hours.padStart(width, "0"), ...others.map((part) => part.padStart(2, "0"))].join(":");
}
