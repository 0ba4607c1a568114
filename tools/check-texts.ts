/**
 * Finds the texts that the interface hands to its lookup and no table holds. They would show in German in
 * every language, or as a bare key. Finds also those of the tables that nobody says any more: mostly somebody has
 * worded them anew elsewhere.
 */
import { type ESTree, parseSync, Visitor } from "vite";
import {
  ON_NETWORK_DRIVE,
  PROGRAM_DAMAGED,
  programFailureBeginnings,
  programFailures,
} from "../shared/program-failures";
import { keyedTables, textTables } from "../texts/assemble";
import { productLabels } from "../texts/history";
import { crestTexts } from "../texts/menu";

/** These are German in every language on purpose. */
const GERMAN_EVERYWHERE = new Set([
  "CD",
  "CDs",
  "CSV",
  "cm/s",
  "Der Seitenkopf lässt zu wenig Platz für die Liste.",
  "Doppelte Zusatzdaten",
  "Fortsetzung",
  "Med.",
  "Noch nicht zugeordnet",
  "Stk.",
  "Ungültige Inhaltsdaten",
  "Ungültige Zusatzdaten",
  "Ungültiges Drucklogo",
  "Unvollständige Zusatzdaten",
]);

type Expression = ESTree.Expression;

interface Lookup {
  /** Which argument is the text. */
  position: number;
  tables: readonly (ReadonlyMap<string, unknown> | undefined)[];
}

const { settingsTexts, ...chainTables } = textTables;
const germanTexts = [settingsTexts, ...Object.values(chainTables)];
const musicTexts = [keyedTables.musicTexts];

const LOOKUPS = new Map<string, Lookup>([
  ["translateText", { position: 0, tables: germanTexts }],
  ["tr", { position: 0, tables: germanTexts }],
  ["showError", { position: 0, tables: germanTexts }],
  ["translateSettingsText", { position: 1, tables: [settingsTexts] }],
  ["translateChain", { position: 1, tables: Object.values(chainTables) }],
  ["translateDictionary", { position: 1, tables: [textTables.uiTexts, textTables.sampleDataTexts] }],
  ["translateKey", { position: 1, tables: musicTexts }],
]);

interface MissingText {
  line: number;
  text: string;
}

export function findMissingTexts(path: string, source: string): MissingText[] {
  const calls: { lookup: Lookup; text: Expression; start: number }[] = [];
  const named = new Map<string, Expression[]>();
  const name = (key: string, value: Expression) => named.set(key, [...(named.get(key) ?? []), value]);
  new Visitor({
    CallExpression({ callee, arguments: given, start }) {
      const [called = ""] = namesIn(callee);
      const lookup = LOOKUPS.get(called);
      const text = lookup && given[lookup.position];
      if (text && text.type !== "SpreadElement") calls.push({ lookup, text, start });
    },
    Property({ key, value }) {
      if (key.type === "Identifier") name(key.name, value as Expression);
    },
    VariableDeclarator({ id, init }) {
      if (id.type === "Identifier" && init) name(id.name, init);
    },
  }).visit(parseSync(path, source).program);

  return calls.flatMap(({ lookup, text, start }) => {
    const line = source.slice(0, start).split("\n").length;
    const written = textsIn(text).filter((german) => !isHeld(german, lookup.tables));
    // A table of labels may hold music keys beside German texts.
    const labels = namesIn(text)
      .flatMap((label) => named.get(label) ?? [])
      .flatMap(textsIn)
      .filter((german) => !isHeld(german, [...germanTexts, ...musicTexts]));
    return [...new Set([...written, ...labels])].map((german) => ({ line, text: german }));
  });
}

function isHeld(text: string, tables: Lookup["tables"]): boolean {
  return text === "" || GERMAN_EVERYWHERE.has(text) || tables.some((table) => table?.has(text));
}

/** The texts that an expression may give, as far as they are written in it. */
function textsIn(expression: Expression): string[] {
  if (expression.type === "Literal") return typeof expression.value === "string" ? [expression.value] : [];
  return partsOf(expression).flatMap(textsIn);
}

/** The variables and fields that an expression may take its text from. */
function namesIn(expression: Expression): string[] {
  if (expression.type === "Identifier") return [expression.name];
  if (expression.type !== "MemberExpression") return partsOf(expression).flatMap(namesIn);
  return namesIn(expression.computed ? expression.object : (expression.property as Expression));
}

function partsOf(expression: Expression): Expression[] {
  switch (expression.type) {
    case "ConditionalExpression":
      return [expression.consequent, expression.alternate];
    case "LogicalExpression":
      return [expression.left, expression.right];
    case "ObjectExpression":
      return expression.properties.flatMap((property) =>
        property.type === "Property" ? [property.value as Expression] : [],
      );
    case "ParenthesizedExpression":
    case "TSAsExpression":
    case "TSSatisfiesExpression":
      return [expression.expression];
    default:
      return [];
  }
}

/** Texts that stand beside the tables, and are said from there. */
const SAID_BY_TABLES = new Set([
  ON_NETWORK_DRIVE,
  PROGRAM_DAMAGED,
  ...Object.values(crestTexts),
  ...Object.values(productLabels),
  ...[...programFailures, ...programFailureBeginnings].flatMap(({ advice }) => advice?.[0] ?? []),
]);

/** Gets all sources but the tables themselves. */
export function findDeadTexts(sources: readonly string[]): string[] {
  const written = new Set(sources.flatMap((source) => source.match(/(?<=")(?:[^"\\\n]|\\.)+(?=")/g) ?? []));
  const texts = new Set(germanTexts.flatMap((table) => [...(table?.keys() ?? [])]));
  const unsure = [...texts].filter((text) => !written.has(text) && !SAID_BY_TABLES.has(text));
  // Few are left, which stand within a longer text or between other signs.
  const whole = sources.join("\n").replaceAll(/\\(["'`\\])/g, "$1");
  return unsure.filter((text) => !whole.includes(text));
}
