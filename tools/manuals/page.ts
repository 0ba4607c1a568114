/** Makes the page of a manual: read in the program's manual window, or printed to a PDF. */
import type { Language } from "../../shared/languages";
import { joinFrench } from "../../texts/define";
import type { SourceName } from "./documents";
import type { Block } from "./source";

interface ManualPage {
  blocks: readonly Block[];
  language: Language;
  source: SourceName;
  /** What the running program calls itself. */
  release: string;
  /** Addresses by the names of the pictures. */
  pictures: ReadonlyMap<string, string>;
  /** A drawing and a style sheet, written into the page: it stands on its own. */
  crest: string;
  styles: string;
}

/** The shortest manual does without a list of its sections. */
const CONTENTS_FROM = 8;

const LISTS: Partial<Record<Block["kind"], string>> = { step: "ol", item: "ul" };
const ELEMENTS: Partial<Record<Block["kind"], string>> = {
  subheading: "h3",
  step: "li",
  item: "li",
  hint: "aside",
};

export function manualPage({
  blocks,
  crest,
  language,
  pictures,
  release,
  source,
  styles,
}: ManualPage): string {
  // A longer manual has the same text as a shorter one, but a title of its own.
  const title = blocks.findLast(({ kind }) => kind === "title")?.text ?? "";
  const [lead = [], ...sections] = splitSections(blocks.filter(({ kind }) => kind !== "title"));
  const headings = sections.map(([heading]) => inline(heading?.text ?? ""));
  const contents = headings.map((heading, index) => `<li><a href="#s${index + 1}">${heading}</a></li>`);
  return `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>
<style>${styles}
@page { @bottom-left { content: "Klangfach · ${title.replace(/["\\<]/g, "")}" } }</style>
</head>
<body class="${source}">
<header>
${crest}
<div><p class="release">Klangfach · ${release}</p><h1>${escapeHtml(title)}</h1>${renderBlocks(lead, pictures)}</div>
</header>
${source === "manual" && contents.length >= CONTENTS_FROM ? `<nav><ol>${contents.join("")}</ol></nav>` : ""}
<main>
${sections
  .map(
    ([, ...content], index) =>
      `<section><h2 id="s${index + 1}">${headings[index]}</h2>${renderBlocks(content, pictures)}</section>`,
  )
  .join("\n")}
</main>
</body>
</html>
`;
}

/** What stands before the first heading, then each heading with what follows it. */
function splitSections(blocks: readonly Block[]): Block[][] {
  const sections: Block[][] = [[]];
  for (const block of blocks) {
    if (block.kind === "heading") sections.push([]);
    sections.at(-1)?.push(block);
  }
  return sections;
}

function renderBlocks(blocks: readonly Block[], pictures: ManualPage["pictures"]): string {
  return blocks
    .map(({ kind, picture, text }, index) => {
      if (picture !== undefined) {
        const image = `<img src="${pictures.get(picture)}" alt="">`;
        return `<figure>${image}<figcaption>${inline(text)}</figcaption></figure>`;
      }
      const element = ELEMENTS[kind] ?? "p";
      const list = LISTS[kind];
      const opens = list && blocks[index - 1]?.kind !== kind ? `<${list}>` : "";
      const closes = list && blocks[index + 1]?.kind !== kind ? `</${list}>` : "";
      return `${opens}<${element}>${inline(text)}</${element}>${closes}`;
    })
    .join("\n");
}

function inline(text: string): string {
  return escapeHtml(joinFrench(text)).replace(/\*\*(.+?)\*\*/g, "<b>$1</b>");
}

function escapeHtml(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}
