/**
 * The texts of the manuals. One line holds one block: `# title`, `## heading`, `### smaller heading`, `1. step`,
 * `- item`, `> hint`, or a paragraph. `[standard]` or `[detailed]` at its start keeps a block out of the shorter
 * documents, and a heading all that stands below it. `{…}` names what a screen says, `**…**` stresses. `!name` shows
 * the picture of that name, with the text below it.
 */

/** Each shows what the one before it shows, and more. */
export const LEVELS = ["short", "standard", "detailed"] as const;
export type Level = (typeof LEVELS)[number];

const KINDS = {
  "#": "title",
  "##": "heading",
  "###": "subheading",
  "1.": "step",
  "-": "item",
  ">": "hint",
} as const;

export interface Block {
  kind: (typeof KINDS)[keyof typeof KINDS] | "paragraph" | "picture";
  /** The name of the picture. */
  picture?: string;
  /** The shortest document that shows it. */
  level: Level;
  text: string;
  /** Where it stands in its file, from 1. */
  line: number;
}

const BLOCK = /^(?:(#{1,3}|\d+\.|-|>|!\w+) )?(?:\[(standard|detailed)\] )?(.+)$/;

export function parseManual(source: string): Block[] {
  /** What the headings above a block ask for. */
  let section: Level = "short";
  let subsection: Level = "short";
  return source.split("\n").flatMap((written, index) => {
    const [, marker, level = "short", text] = BLOCK.exec(written.trim()) ?? [];
    if (text === undefined) return [];
    const own = level as Level;
    if (marker?.startsWith("!")) {
      const picture = marker.slice(1);
      return { kind: "picture", picture, level: longer(subsection, own), text, line: index + 1 };
    }
    const kind = marker ? KINDS[marker.replace(/^\d+/, "1") as keyof typeof KINDS] : "paragraph";
    if (kind === "heading") {
      section = own;
      subsection = own;
    }
    if (kind === "subheading") subsection = longer(section, own);
    return { kind, level: kind === "title" ? own : longer(subsection, own), text, line: index + 1 };
  });
}

export function showsAt(level: Level): (block: Block) => boolean {
  return (block) => longer(block.level, level) === level;
}

function longer(one: Level, other: Level): Level {
  return LEVELS.indexOf(one) > LEVELS.indexOf(other) ? one : other;
}

const NAME = /\{([^{}]+)\}/g;

/** The names in a text, in alphabetical order: a translation may turn its sentence round. */
export function namesIn(text: string): string[] {
  return Array.from(text.matchAll(NAME), ([, name = ""]) => name).sort();
}

/** Puts the words of the screens in place of their names. */
export function fillNames(text: string, wordOf: (name: string) => string): string {
  return text.replace(NAME, (_, name: string) => `**${wordOf(name)}**`);
}
