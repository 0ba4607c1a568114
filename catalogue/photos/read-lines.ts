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
  /** Lines of one paragraph have the same. */
  readonly paragraph: string;
  readonly words: Word[];
}

/** Below it, a word is a pattern on the table or a scratch. */
const LEAST_CONFIDENCE = 30;
/** What no word of a line reaches is nothing that somebody wrote. */
const LINE_CONFIDENCE = 60;
const WORD_LEVEL = "5";
const TIME = /^\d{1,3}:\d{2}$/;

/** Takes the table that the recognition makes of a photo: a row for each word, after rows for what holds them. */
export function readLines(table: string): string {
  const lines = joinTimes(
    linesOf(table).filter(({ words }) => words.some(({ confidence }) => confidence >= LINE_CONFIDENCE)),
  );
  return lines
    .map((line, place) => {
      const isNewParagraph = place > 0 && lines[place - 1]?.paragraph !== line.paragraph;
      return (isNewParagraph ? "\n" : "") + textOf(line);
    })
    .join("\n");
}

function linesOf(table: string): Line[] {
  const lines = new Map<string, Line>();
  for (const row of table.split("\n")) {
    const [level, , block, part, number, , x, y, width, height, confidence, text = ""] = row.split("\t");
    if (level !== WORD_LEVEL || text.trim() === "" || Number(confidence) < LEAST_CONFIDENCE) continue;
    const paragraph = `${block} ${part}`;
    const line = lines.get(`${paragraph} ${number}`) ?? { paragraph, words: [] };
    lines.set(`${paragraph} ${number}`, line);
    const [left, top] = [Number(x), Number(y)];
    line.words.push({
      text,
      confidence: Number(confidence),
      left,
      right: left + Number(width),
      top,
      bottom: top + Number(height),
    });
  }
  return [...lines.values()];
}

/** The playing times of a track list stand far to the right, and are often taken for a column of their own. */
function joinTimes(lines: readonly Line[]): Line[] {
  const isTime = ({ words }: Line) => words.length === 1 && TIME.test(words[0]?.text ?? "");
  const songs = lines.filter((line) => !isTime(line));
  const alone = lines.filter(isTime).filter(({ words: [time] }) => {
    const song = time && songs.find(({ words }) => words.some((word) => isBeside(word, time)));
    if (song) song.words.push(time);
    return !song;
  });
  return [...songs, ...alone];
}

function isBeside(word: Word, time: Word): boolean {
  const middle = (time.top + time.bottom) / 2;
  return word.right < time.left && word.top < middle && middle < word.bottom;
}

/** What stands far apart stays apart. */
function textOf({ words }: Line): string {
  return words
    .map(({ text, left, top, bottom }, place) => {
      const before = words[place - 1];
      if (!before) return text;
      return (left - before.right > 2 * (bottom - top) ? "    " : " ") + text;
    })
    .join("");
}
