/** Makes the manuals that ship with the interface, as pages and as PDFs, in every language. */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { errorMessage } from "../../shared/errors";
import { LANGUAGES, type Language } from "../../shared/languages";
import { manualDocuments, SOURCES, type SourceName } from "./documents";
import { manualPage } from "./page";
import { printPages } from "./print";
import { screenName } from "./screen-names";
import { type Block, fillNames, parseManual, showsAt } from "./source";

interface ManualOptions {
  /** The folder with the drawings and the texts. */
  assets: string;
  /** Where the manuals go. */
  target: string;
  /** Keeps what was printed for the next build. */
  prints: string;
  /** What the running program calls itself. */
  release: string;
}

/** Gives the files that there are now. */
export async function writeManuals({ assets, prints, release, target }: ManualOptions): Promise<string[]> {
  const [crest, styles] = await Promise.all([
    readFile(join(assets, "crest.svg"), "utf8"),
    readFile(join(import.meta.dirname, "manual.css"), "utf8"),
  ]);
  const texts = await readTexts(join(assets, "manuals"));
  const pictures = new Map(
    await Promise.all(
      LANGUAGES.map(
        async (language) => [language, await readPictures(join(assets, "manuals", language))] as const,
      ),
    ),
  );
  const manuals = texts.flatMap(({ blocks, language, source }) =>
    manualDocuments(language, release)
      .filter((manual) => manual.source === source)
      .map(({ html, level, pdf }) => {
        const shown = blocks.filter(showsAt(level));
        const parts = {
          crest,
          language,
          pictures: pictures.get(language) ?? new Map(),
          release,
          source,
          styles,
        };
        return { html, pdf, page: manualPage({ ...parts, blocks: shown }) };
      }),
  );
  const toPrint = manuals.filter(({ pdf }) => pdf.length > 0).map(({ page }) => page);
  const printed = await printPages(new Set(toPrint), prints);
  const written = manuals.flatMap(({ html, page, pdf }) => [
    ...html.map((name) => writeChanged(join(target, `${name}.html`), Buffer.from(page))),
    ...pdf.map((name) => writeChanged(join(target, `${name}.pdf`), printed.get(page) as Buffer)),
  ]);
  return Promise.all(written);
}

/** They are written into the pages, which stand on their own. */
async function readPictures(folder: string): Promise<Map<string, string>> {
  const files = (await readdir(folder)).filter((name) => name.endsWith(".jpg"));
  const read = files.map(async (name) => {
    const content = await readFile(join(folder, name), "base64");
    return [name.replace(".jpg", ""), `data:image/jpeg;base64,${content}`] as const;
  });
  return new Map(await Promise.all(read));
}

interface ManualText {
  blocks: Block[];
  language: Language;
  source: SourceName;
}

/** Reads all texts, so that one run tells every wrong name. */
async function readTexts(folder: string): Promise<ManualText[]> {
  const faults: string[] = [];
  async function read(language: Language, source: SourceName): Promise<ManualText> {
    const file = join(folder, language, `${source}.md`);
    const blocks = parseManual(await readFile(file, "utf8")).map((block) => {
      const wordOf = (name: string) => {
        try {
          return screenName(language, name);
        } catch (error) {
          faults.push(`${file}:${block.line}: ${errorMessage(error)}`);
          return name;
        }
      };
      return { ...block, text: fillNames(block.text, wordOf) };
    });
    return { blocks, language, source };
  }
  const texts = await Promise.all(
    LANGUAGES.flatMap((language) => SOURCES.map((source) => read(language, source))),
  );
  if (faults.length > 0) throw new Error(faults.join("\n"));
  return texts;
}

async function writeChanged(file: string, content: Buffer): Promise<string> {
  const current = await readFile(file).catch(() => undefined);
  if (!current?.equals(content)) {
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, content);
  }
  return file;
}
