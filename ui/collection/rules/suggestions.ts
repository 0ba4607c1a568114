/** The first option that goes on where the text ends; empty when there is none or the text is one itself. */
export function completeSuggestion(text: string, options: readonly string[], locale = "de-DE"): string {
  if (text.trim() === "") return "";
  // Each keystroke may meet a quarter of a million titles. Most of them drop out by their first letter, and one long
  // text is folded far sooner than many short ones.
  const [small, capital] = [text.charAt(0).toLowerCase(), text.charAt(0).toUpperCase()];
  const near = options.filter(
    (option) => option.length >= text.length && (option.startsWith(small) || option.startsWith(capital)),
  );
  const starts = [text, ...near.map((option) => option.slice(0, text.length))].join("\n");
  const [typed, ...found] = foldCase(starts, locale).split("\n");
  const matches = near.filter((_, place) => found[place] === typed);
  return matches.some(({ length }) => length === text.length) ? "" : (matches[0] ?? "");
}

/** A half-typed Greek word may end in another sigma than the whole word has in that place. */
function foldCase(text: string, locale: string): string {
  return text.toLocaleLowerCase(locale).replaceAll("ς", "σ");
}
