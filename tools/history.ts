/** Writes the development history as plain texts, which a reader opens beside the program. */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { LANGUAGES, type Language } from "../shared/languages";
import { developmentHistoryDocument1010, historyEntries, productLabels } from "../texts/history";

type Entries = readonly (typeof developmentHistoryDocument1010.entries)[number][];

/** Gives the files that there are now. */
export async function writeHistory(folder: string): Promise<string[]> {
  const { entries, levels, sourceReferences } = developmentHistoryDocument1010;
  const short = [...levels.kf[0], ...levels.diz[0]];
  const [whole, summary] = sourceReferences;
  const texts = new Map([
    ...LANGUAGES.map((lang) => [`KF-Historie-1010-${lang.toUpperCase()}.txt`, readableCopy(lang)] as const),
    [whole.name, paragraphs(entries, "de")],
    [
      summary.name,
      paragraphs(
        entries.filter(({ id }) => short.includes(id)),
        "de",
      ),
    ],
  ]);
  await mkdir(folder, { recursive: true });
  return Promise.all(
    Array.from(texts, async ([name, text]) => {
      const file = join(folder, name);
      await writeFile(file, text);
      return file;
    }),
  );
}

function readableCopy(language: Language): string {
  return (["diz", "kf"] as const)
    .flatMap((product) =>
      [0, 1, 2].map(
        (level) =>
          `${productLabels[product]} · ${level + 1}\n\n${paragraphs(historyEntries(product, level), language)}`,
      ),
    )
    .join("");
}

function paragraphs(entries: Entries, language: Language): string {
  return entries.map(({ date, text }) => `${date}\n${text[language]}\n\n`).join("");
}
