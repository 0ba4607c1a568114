/**
 * Texts of hundreds of megabytes. Copying one in one piece stops everything else for as long as that takes, so they
 * stay in parts wherever they go.
 */

/** Parts never end within a character. */
export type LongText = string | readonly string[];

const PART_LENGTH = 200_000;

export function* textParts(text: LongText | Iterable<string>, length = PART_LENGTH): Iterable<string> {
  if (typeof text !== "string") {
    for (const part of text) yield* textParts(part, length);
    return;
  }
  for (let start = 0; start < text.length; ) {
    const end = start + length;
    const next = /[\ud800-\udbff]/.test(text.charAt(end - 1)) ? end - 1 : end;
    yield text.slice(start, next);
    start = next;
  }
}

export function lengthOf(text: LongText): number {
  return typeof text === "string" ? text.length : text.reduce((length, part) => length + part.length, 0);
}

export function isTextInParts(value: unknown): value is readonly string[] {
  return Array.isArray(value) && value.length > 0 && value.every((part) => typeof part === "string");
}

export function isLongText(value: unknown): value is LongText {
  return typeof value === "string" || isTextInParts(value);
}

/** For texts that are known to be short, and wherever nobody waits. */
export function joinText(text: LongText): string {
  return typeof text === "string" ? text : text.join("");
}

/** A short text is easier to work with in one piece. */
export function fromParts(parts: readonly string[]): LongText {
  return lengthOf(parts) > PART_LENGTH ? parts : parts.join("");
}

/** The text without the byte order mark that some programs put in front. */
export function withoutMark(text: LongText): LongText {
  if (typeof text === "string") return text.startsWith("\ufeff") ? text.slice(1) : text;
  const [first = "", ...others] = text;
  return first.startsWith("\ufeff") ? [first.slice(1), ...others] : text;
}

/** The members of messages between page and host that may hold such a text. */
const LONG_MEMBERS: readonly string[] = ["content", "payload", "base64"];
const NAME_LENGTH = crypto.randomUUID().length;

/** A text that goes ahead of the message in which its name stands for it. */
export interface TextAhead {
  name: string;
  /** Each begins with the name. */
  pieces: Iterable<string>;
}

/** A text that is made while it is sent comes as its parts. */
export function sendAhead(text: LongText | Iterable<string>): TextAhead {
  const name = crypto.randomUUID();
  return { name, pieces: piecesOf(name, text) };
}

function* piecesOf(name: string, text: LongText | Iterable<string>): Iterable<string> {
  for (const part of textParts(text)) yield name + part;
}

/** The message as JSON, and what has to go ahead of it. */
export function packLongTexts(message: object): { json: string; ahead: TextAhead[] } {
  const ahead: TextAhead[] = [];
  const json = JSON.stringify(message, (member, value) => {
    if (!LONG_MEMBERS.includes(member) || !isLong(value)) return value;
    const text = sendAhead(value);
    ahead.push(text);
    return text.name;
  });
  return { json, ahead };
}

/** What is in parts already travels so, however short it is. */
export const isLong = (value: unknown): value is LongText =>
  isLongText(value) && (typeof value !== "string" || value.length > PART_LENGTH);

/** Where the messages arrive. */
export function createLongTexts(longest = Number.POSITIVE_INFINITY) {
  const texts = new Map<string, { parts: string[]; length: number }>();

  /** What the value stands for: itself, unless it is the name of a text. */
  function claim(value: unknown): unknown {
    const text = texts.get(value as string);
    texts.delete(value as string);
    return text ? text.parts : value;
  }

  return {
    claim,
    take(piece: string): void {
      const name = piece.slice(0, NAME_LENGTH);
      const text = texts.get(name) ?? { parts: [], length: 0 };
      texts.set(name, text);
      // What is too long is kept just long enough to be seen as such.
      if (text.length <= longest) text.parts.push(piece.slice(NAME_LENGTH));
      text.length += piece.length - NAME_LENGTH;
    },
    /** What the JSON says, with the texts that went ahead of it. */
    unpack(json: string): unknown {
      // Other messages come in between, and it takes long to look at all their members.
      const isNamed = [...texts.keys()].some((name) => json.includes(name));
      return JSON.parse(json, isNamed ? (_, value) => claim(value) : undefined);
    },
    clear: () => texts.clear(),
  };
}
