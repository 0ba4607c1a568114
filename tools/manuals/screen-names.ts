/** The very words of the screens, so that a manual never names a button that is called otherwise. */
import type { Language } from "../../shared/languages";
import { keyedTables, textTables } from "../../texts/assemble";
import type { TextRow } from "../../texts/define";
import { dictionaryPositions } from "../../texts/read";
import { createTranslateText } from "../../texts/translate";

/**
 * Takes the German text. Where screens translate it in several ways, "|" and the place of the right one follow:
 * "Aus|musicTexts.off".
 */
export function screenName(language: Language, name: string): string {
  const [german = "", place] = name.split("|");
  if (place === undefined && Object.values(textTables).some((table) => table.has(german))) {
    return createTranslateText(() => language)(german);
  }
  const rows = new Map<string, TextRow>();
  for (const [table, texts] of Object.entries(keyedTables)) {
    for (const [key, row] of texts) {
      const isMeant = row[0] === german && (place === undefined || place === `${table}.${key}`);
      if (isMeant) rows.set(row.join("\n"), row);
    }
  }
  const [row, ...others] = rows.values();
  if (!row) throw new Error(`no screen says "${name}"`);
  if (others.length > 0) throw new Error(`screens say "${german}" in several ways: add "|table.key"`);
  return row[1 + (dictionaryPositions.get(language) ?? -1)] ?? "";
}
