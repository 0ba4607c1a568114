/**
 * Finds the classes in style sheets that no source names any more: somebody has changed an element, and its style is
 * lost.
 */
interface LostClass {
  line: number;
  name: string;
}

/** All that a class may be called after the sources. Some names stand in lists, so any word there will do. */
export function wordsOf(sources: readonly string[]): ReadonlySet<string> {
  return new Set(sources.flatMap((source) => source.match(/[\w-]+/g) ?? []));
}

export function findLostClasses(styles: string, words: ReadonlySet<string>): LostClass[] {
  const rules = styles.replaceAll(/\/\*[\s\S]*?\*\//g, (comment) => comment.replaceAll(/[^\n]/g, " "));
  return [...rules.matchAll(/\.([a-z][\w-]*)(?=[^;{}]*\{)/gi)].flatMap(({ 1: name = "", index }) =>
    words.has(name) ? [] : [{ line: rules.slice(0, index).split("\n").length, name }],
  );
}
