/** Breaks a text into lines where a person would: names, years and phrases in brackets stay together. */
import { browserMeasure, type Measure } from "./measure";

interface WrapOptions {
  /** Takes the place of the font. */
  measure?: Measure;
  /** Such as "12px Arial". */
  font?: string;
  /** The column of the text; those with people keep their names whole. */
  field?: string;
}

/** One line, without spaces at its ends or twice within. */
export function normal(value: unknown): string {
  return String(value ?? "")
    .replace(/\s+/g, " ")
    .trim();
}

/** The lines of a text, at least one. Fewer lines always win; among as many, those that read best. */
export function wrap(value: unknown, width: number, options: WrapOptions = {}): string[] {
  const text = normal(value);
  if (text === "" || !Number.isFinite(width) || width <= 0) return [text];
  const measure = options.measure ?? browserMeasure(options.font);
  if (measure(text) <= width) return [text];

  const words = text.split(" ");
  const kept = keptTogether(text, options.field, (part) => measure(part) <= width);
  // Phrases that overlap can leave no way at all.
  const lines = chooseLines(words, width, measure, kept) ?? chooseLines(words, width, measure) ?? [text];
  return lines.flatMap((line) => cutLine(line, width, measure));
}

const MONTHS =
  "Januar|Februar|März|Maerz|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember" +
  "|January|February|March|May|June|July|October|December";
const MONTH_AND_YEAR = new RegExp(
  `(?<!\\p{L})(?:${MONTHS})(?:[/–-](?:${MONTHS}))? ['’]?(?:\\d{4}|\\d{2})(?!\\d)`,
  "giu",
);
const WORD_AND_YEAR = /(?:Hits des Jahres|[\p{L}'’-]+) ['’]?(?:19\d{2}|20\d{2}|\d{2})(?!\d)/gu;
const ENSEMBLE_AND_PLACE =
  /(?<!\p{L})(?:Heeresmusikkorps|Bundeswehrmusikkorps|Sinfonieorchester|Symphonieorchester|Orchester|Chor)[^,;]*, ?[\p{L}.-]+/giu;
/** Between two names. */
const JOINER = /[,;]| (?:[&+–—/-]|feat\.?|featuring|with|und|and)(?= )/gi;
const FIELDS_OF_PEOPLE: ReadonlySet<string | undefined> = new Set([
  "artist",
  "trackArtist",
  "author",
  "person",
]);

/** The places in a text at which a word begins that stays on the line of the word before it. */
function keptTogether(text: string, field: string | undefined, fits: (part: string) => boolean): Set<number> {
  const kept = new Set<number>();
  function keep(start: number, end: number): void {
    const part = text.slice(start, end);
    const phrase = part.trim();
    if (!phrase.includes(" ") || !fits(phrase)) return;
    const first = start + part.indexOf(phrase);
    for (let space = phrase.indexOf(" "); space >= 0; space = phrase.indexOf(" ", space + 1)) {
      kept.add(first + space + 1);
    }
  }
  const keepMatches = (pattern: RegExp) => {
    for (const { 0: match, index } of text.matchAll(pattern)) keep(index, index + match.length);
  };

  const open: number[] = [];
  for (const { 0: bracket, index } of text.matchAll(/[()]/g)) {
    if (bracket === "(") open.push(index);
    else if (open.length > 0) keep(open.pop() as number, index + 1);
  }
  keepMatches(MONTH_AND_YEAR);
  keepMatches(WORD_AND_YEAR);
  if (!FIELDS_OF_PEOPLE.has(field)) return kept;
  keepMatches(ENSEMBLE_AND_PLACE);
  let start = 0;
  for (const { 0: joiner, index } of text.matchAll(JOINER)) {
    keep(start, index);
    start = index + joiner.length;
  }
  keep(start, text.length);
  return kept;
}

interface Layout {
  /** Where the first line ends: the number of the word behind it. */
  end: number;
  lines: number;
  cost: number;
}

const LONE_LAST_WORD = 8;

/** Finds the best line ends from the last word backwards; nothing when the kept breaks leave no way. */
function chooseLines(
  words: readonly string[],
  width: number,
  measure: Measure,
  kept?: ReadonlySet<number>,
): string[] | undefined {
  const count = words.length;
  const starts: number[] = [];
  let place = 0;
  for (const word of words) {
    starts.push(place);
    place += word.length + 1;
  }
  const layouts: (Layout | undefined)[] = Array(count).fill(undefined);
  layouts.push({ end: count, lines: 0, cost: 0 });
  for (let first = count - 1; first >= 0; first -= 1) {
    let line = "";
    for (let end = first + 1; end <= count; end += 1) {
      line += (line && " ") + words[end - 1];
      const lineWidth = measure(line);
      if (end - first > 1 && lineWidth > width) break;
      const rest = layouts[end];
      if (!rest || (end < count && kept?.has(starts[end] as number))) continue;
      const slack = Math.max(0, (width - lineWidth) / width);
      const isLoneEnd = end === count && first === count - 1 && first > 0;
      const cost =
        rest.cost + slack ** 2 + (end < count ? breakCost(words, end) : 0) + (isLoneEnd ? LONE_LAST_WORD : 0);
      const lines = rest.lines + 1;
      const best = layouts[first];
      if (!best || lines < best.lines || (lines === best.lines && cost < best.cost)) {
        layouts[first] = { end, lines, cost };
      }
    }
  }
  if (!layouts[0]) return undefined;
  const chosen: string[] = [];
  for (let first = 0; first < count; ) {
    const end = layouts[first]?.end ?? count;
    chosen.push(words.slice(first, end).join(" "));
    first = end;
  }
  return chosen;
}

/** How much a new line before this word disturbs; below zero where the text pauses anyway. */
function breakCost(words: readonly string[], next: number): number {
  const [before = "", after = ""] = [words[next - 1], words[next]];
  if (/^(?:['’]?\d{2}|(?:19|20)\d{2})[.,;:]?$/.test(after) || /^[)\],.;:!?]/.test(after)) return 30;
  if (/^[-–—]$/.test(before)) return -3.4;
  if (/[:;]$/.test(before)) return -2.4;
  if (before.endsWith(",")) return -1.8;
  return after.startsWith("(") ? -2.4 : 0.6;
}

/** Cuts a line that is one word too long for it. */
function cutLine(line: string, width: number, measure: Measure): string[] {
  if (measure(line) <= width) return [line];
  const parts: string[] = [];
  let part = "";
  for (const letter of line) {
    if (part !== "" && measure(part + letter) > width) {
      parts.push(part);
      part = "";
    }
    part += letter;
  }
  return [...parts, part];
}
