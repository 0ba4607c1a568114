/** Makes lines of a text from the words that were found in a photo, and where they stand in it. */

interface Word {
  readonly text: string;
  /** From 0 to 100. */
  readonly confidence: number;
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

interface Line {
  readonly block: number;
  /** Songs may stand in columns; the second one follows the first. */
  readonly column: number;
  /** Lines of one paragraph have the same. */
  readonly paragraph: string;
  readonly words: Word[];
}

/** Below it, what stands at either end of a line is a scratch, or a pattern on the table. */
const LEAST_CONFIDENCE = 30;
/** What no word of a line reaches is nothing that somebody wrote. */
const LINE_CONFIDENCE = 60;
const WORD_LEVEL = "5";
const TIME = /^\d{1,3}:\d{2}$/;
/** The place of a song, as it begins its line. */
const PLACE = /^(?:[A-D]\d{1,2}|\d{1,2}[.)])$/;

/** Takes the table that the recognition makes of a photo: a row for each word, after rows for what holds them. */
export function readLines(table: string): string {
  const found = linesOf(table)
    .filter(({ words }) => words.some(({ confidence }) => confidence >= LINE_CONFIDENCE))
    .map((line) => ({ ...line, words: withoutScratches(line.words) }));
  const lines = joinTimes(found.sort((a, b) => a.block - b.block || a.column - b.column));
  const text = lines
    .map((line, place) => {
      const isNewParagraph = place > 0 && lines[place - 1]?.paragraph !== line.paragraph;
      return (isNewParagraph ? "\n" : "") + lineText(line);
    })
    .join("\n");
  return mendSides(text);
}

function linesOf(table: string): Line[] {
  const lines: Line[] = [];
  let key = "";
  for (const row of table.split("\n")) {
    const [level, , block, part, number, , x, y, width, height, confidence, text = ""] = row.split("\t");
    if (level !== WORD_LEVEL || text.trim() === "") continue;
    const [left, top] = [Number(x), Number(y)];
    const word: Word = {
      text,
      confidence: Number(confidence),
      left,
      right: left + Number(width),
      top,
      bottom: top + Number(height),
    };
    const line = lines.at(-1);
    const isSameLine = key === `${block} ${part} ${number}`;
    key = `${block} ${part} ${number}`;
    const last = line?.words.at(-1);
    const isColumn = last && isFar(last, word) && (TIME.test(last.text) || PLACE.test(text));
    if (line && isSameLine && !isColumn) {
      line.words.push(word);
    } else {
      const column = isSameLine && line ? line.column + 1 : 0;
      const paragraph = `${block} ${part} ${column}`;
      lines.push({ block: Number(block), column, paragraph, words: [word] });
    }
  }
  return lines;
}

function withoutScratches(words: readonly Word[]): Word[] {
  const isWord = ({ confidence }: Word) => confidence >= LEAST_CONFIDENCE;
  return words.slice(words.findIndex(isWord), words.findLastIndex(isWord) + 1);
}

/** The playing times of a track list stand far to the right, and are often taken for a column of their own. */
function joinTimes(lines: readonly Line[]): Line[] {
  const isTime = ({ words }: Line) => words.length === 1 && TIME.test(words[0]?.text ?? "");
  const songs = lines.filter((line) => !isTime(line));
  const alone = lines.filter(isTime).filter(({ words: [time] }) => {
    const song = time && nearestBefore(songs, time);
    song?.words.push(time as Word);
    return !song;
  });
  return [...songs, ...alone];
}

/** The line that ends closest before a time, at its height, and has none yet. */
function nearestBefore(songs: readonly Line[], time: Word): Line | undefined {
  const middle = (time.top + time.bottom) / 2;
  const endOf = ({ words }: Line) => words.at(-1) as Word;
  return songs
    .filter((song) => {
      const { text, right, top, bottom } = endOf(song);
      return !TIME.test(text) && right < time.left && top < middle && middle < bottom;
    })
    .sort((a, b) => endOf(b).right - endOf(a).right)[0];
}

/** What stands far apart stays apart. */
function lineText({ words }: Line): string {
  return words
    .map((word, place) => {
      const before = words[place - 1];
      return before ? (isFar(before, word) ? "    " : " ") + word.text : word.text;
    })
    .join("");
}

function isFar(before: Word, word: Word): boolean {
  return word.left - before.right > 2 * (word.bottom - word.top);
}

/** The first song of a side is easily taken for a word: "Al" stands before "A2". */
function mendSides(text: string): string {
  return text.replace(/^([A-D])[lI|](?=\s)/gm, (read, side) =>
    new RegExp(`^${side}2\\b`, "m").test(text) ? `${side}1` : read,
  );
}
