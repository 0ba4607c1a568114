import { normalizeGenreText } from "../shared/text";
import { derived } from "./derived";
import { genreBranches } from "./genre-branches";
import type { MediaRecord } from "./record";

/** Folded spellings of one genre, each with the key that stands for them all. */
const genreSynonyms = new Map([
  ["hardrock", "hard rock"],
  ["bluesrock", "blues rock"],
  ["folkrock", "folk rock"],
  ["jazzrock", "jazz rock"],
  ["synthpop", "synth pop"],
  ["synthesizer pop", "synth pop"],
  ["electropop", "electro pop"],
  ["prog rock", "progressive rock"],
  ["berliner schule", "berlin school"],
  ["rock and roll", "rock roll"],
  ["rock n roll", "rock roll"],
  ["rock nroll", "rock roll"],
  ["rhythm and blues", "rhythm blues"],
  ["r b", "rhythm blues"],
  ["rnb", "rhythm blues"],
  ["hiphop", "hip hop"],
  ["hip hop rap", "hip hop rap"],
  ["bossanova", "bossa nova"],
  ["hi nrg", "hi nrg"],
  ["high energy", "hi nrg"],
  ["p funk", "p funk"],
  ["electronica electronic", "electronic"],
  ["elektronisch", "electronic"],
  ["elektronische musik", "electronic"],
  ["klassik", "classical"],
  ["klassische musik", "classical"],
  ["jazz fusion", "fusion"],
]);

type GenreField = "genres" | "styles";
export type GenreFields = Pick<MediaRecord, GenreField>;

/** The key of a genre or style, the same for all its spellings. */
export function canonicalGenre(value: unknown): string {
  const text = normalizeGenreText(value);
  return genreSynonyms.get(text) ?? text;
}

const branchTermIndex = new Map<string, string[]>();
for (const { id, terms } of genreBranches) {
  for (const key of new Set(terms.map(canonicalGenre))) {
    branchTermIndex.set(key, [...(branchTermIndex.get(key) ?? []), id]);
  }
}

function distinctKeys(terms: readonly string[] = []): string[] {
  return [...new Set(terms.map(canonicalGenre))].filter((key) => key !== "");
}

const keysOf = derived((record: GenreFields) => {
  const genres = distinctKeys(record.genres);
  const styles = distinctKeys(record.styles);
  const terms = [...new Set([...genres, ...styles])];
  const branches = terms.length > 0 ? [...new Set(terms.flatMap(branchesOfTerm))] : ["other"];
  return { genres, styles, terms, branches };
});

export function recordGenreKeys(record: GenreFields, field: GenreField): readonly string[] {
  return keysOf(record)[field];
}

/** The keys of genres and styles together. */
export function recordTermKeys(record: GenreFields): readonly string[] {
  return keysOf(record).terms;
}

export function branchesOfTerm(key: string): readonly string[] {
  return branchTermIndex.get(key) ?? ["other"];
}

export function branchesOfRecord(record: GenreFields): readonly string[] {
  return keysOf(record).branches;
}

const SELECTION_FIELDS = { genre: "genres", style: "styles", term: "terms" } as const;

/** Takes a filter value for a single term apart. Without a prefix the whole value is the term. */
function parseTermSelection(value: string): { field: GenreField | "terms"; text: string; key: string } {
  const [, prefix = "term", text = value] = /^(genre|style|term):(.*)$/s.exec(value) ?? [];
  const field = SELECTION_FIELDS[prefix as keyof typeof SELECTION_FIELDS];
  return { field, text, key: canonicalGenre(text) };
}

/** The test behind a filter value: "all", "missing", "branch:rock", "genre:jazz", "style:swing", "term:beat", "beat". */
export function genreFilter(value = "all"): (record: GenreFields) => boolean {
  if (value === "" || value === "all") return () => true;
  if (value === "missing") return (record) => recordTermKeys(record).length === 0;
  if (value.startsWith("branch:")) {
    const branch = value.slice("branch:".length);
    return (record) => branchesOfRecord(record).includes(branch);
  }
  const { field, key } = parseTermSelection(value);
  return (record) => key !== "" && keysOf(record)[field].includes(key);
}

export function matchesGenreFilter(record: GenreFields, value?: string): boolean {
  return genreFilter(value)(record);
}

/** A genre or style of some records. */
export interface GenreTerm {
  key: string;
  /** How most records write it. */
  label: string;
  /** How many records carry it. */
  count: number;
  /** The filter value that selects it. */
  selection: string;
  /** Every way it is written, the most frequent first. */
  aliases: string[];
}

export interface GenreBranchCount {
  id: string;
  label: string;
  count: number;
  genres: GenreTerm[];
  styles: GenreTerm[];
  /** In the branch `other`: the records without any genre or style. */
  missingCount: number;
}

export interface GenreOverview {
  branches: GenreBranchCount[];
  genres: GenreTerm[];
  styles: GenreTerm[];
  /** How many records have neither a genre nor a style. */
  unclassified: number;
  /** Some record has several genres, styles or branches, so the counts add up to more than the records. */
  multipleAssignments: boolean;
}

/** The genres or styles of the records, in the order of their labels. */
export function collectGenreTerms(records: readonly GenreFields[], field: GenreField): GenreTerm[] {
  const counts = new Map<string, number>();
  const spellings = new Map<string, number>();
  for (const record of records) {
    for (const key of recordGenreKeys(record, field)) counts.set(key, (counts.get(key) ?? 0) + 1);
    for (const label of new Set(record[field]?.map((term) => term.trim()))) {
      spellings.set(label, (spellings.get(label) ?? 0) + 1);
    }
  }

  const english = new Intl.Collator("en", { numeric: true });
  const ordered = [...spellings].sort(([a, countA], [b, countB]) => countB - countA || english.compare(a, b));
  const aliases = new Map<string, string[]>();
  for (const [label] of ordered) {
    const key = canonicalGenre(label);
    aliases.set(key, [...(aliases.get(key) ?? []), label]);
  }
  const prefix = field === "genres" ? "genre" : "style";
  const terms = [...counts].map(([key, count]) => {
    const labels = aliases.get(key) ?? [key];
    return { key, label: labels[0] ?? key, count, selection: `${prefix}:${key}`, aliases: labels };
  });
  const collator = new Intl.Collator(undefined, { numeric: true });
  return terms.sort((a, b) => collator.compare(a.label, b.label));
}

export function countGenreBranches(records: readonly GenreFields[]): GenreBranchCount[] {
  return countBranches(records, collectGenreTerms(records, "genres"), collectGenreTerms(records, "styles"));
}

function countBranches(
  records: readonly GenreFields[],
  genres: readonly GenreTerm[],
  styles: readonly GenreTerm[],
): GenreBranchCount[] {
  const counts = new Map<string, number>();
  for (const record of records) {
    for (const id of branchesOfRecord(record)) counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  return genreBranches
    .map(({ id, label }) => {
      const inBranch = (term: GenreTerm) => branchesOfTerm(term.key).includes(id);
      return {
        id,
        label,
        count: counts.get(id) ?? 0,
        genres: genres.filter(inBranch),
        styles: styles.filter(inBranch),
        missingCount: id === "other" ? countUnclassified(records) : 0,
      };
    })
    .filter(({ count }) => count > 0);
}

function countUnclassified(records: readonly GenreFields[]): number {
  return records.filter((record) => recordTermKeys(record).length === 0).length;
}

/** The words that a filter value is shown as. */
export function genreSelectionLabel(
  value: string | undefined,
  records: readonly GenreFields[] = [],
  translate: (germanText: string) => string = (text) => text,
  withColon = (label: string) => `${label}:`,
): string {
  if (!value || value === "all") return translate("Alle Genres");
  if (value === "missing") return translate("Ohne Genre / Stil");
  if (value.startsWith("branch:")) {
    const id = value.slice("branch:".length);
    const branch = genreBranches.find((branch) => branch.id === id);
    return translate(branch?.label ?? "Weitere / unzugeordnet");
  }

  const { field, text, key } = parseTermSelection(value);
  const fields: GenreField[] = field === "terms" ? ["genres", "styles"] : [field];
  const carriers = records.filter((record) => recordTermKeys(record).includes(key));
  const term = fields.flatMap((field) => collectGenreTerms(carriers, field)).find((term) => term.key === key);
  const label = term?.label ?? text;
  if (field === "genres") return `${withColon(translate("Hauptgenre"))} ${label}`;
  return field === "styles" ? `${withColon(translate("Stil"))} ${label}` : label;
}

export function genreOverview(records: readonly GenreFields[]): GenreOverview {
  const genres = collectGenreTerms(records, "genres");
  const styles = collectGenreTerms(records, "styles");
  const byCount = (a: GenreTerm, b: GenreTerm) => b.count - a.count;
  return {
    branches: countBranches(records, genres, styles),
    // Sorting is stable: terms of the same count stay in the order of their labels.
    genres: genres.toSorted(byCount),
    styles: styles.toSorted(byCount),
    unclassified: countUnclassified(records),
    multipleAssignments: records.some((record) => {
      const keys = keysOf(record);
      return keys.genres.length > 1 || keys.styles.length > 1 || keys.branches.length > 1;
    }),
  };
}
