/** Runs in the program's page, on its own search form. */

interface Keystroke {
  /** Until the typed letter shows. */
  letter: number;
  /** Until its results show. */
  results: number;
}

/** Types a text of which each letter changes the results. */
export async function typeText(field: string, text: string): Promise<Keystroke[]> {
  const input = document.querySelector<HTMLInputElement>(`input[name="${field}"]`);
  const results = document.querySelector(".results");
  if (!input || !results) throw new Error("The search form isn't there.");
  input.focus();
  const keystrokes: Keystroke[] = [];
  for (const letter of text) {
    const changed = new Promise((resolve) => {
      new MutationObserver(resolve).observe(results, { childList: true, subtree: true, characterData: true });
    });
    const start = performance.now();
    // Unlike a changed value, this is an input event like that of a key.
    document.execCommand("insertText", false, letter);
    await paint();
    const shown = performance.now() - start;
    await changed;
    await paint();
    keystrokes.push({ letter: shown, results: performance.now() - start });
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  return keystrokes;
}

/** Settles when the next frame was drawn. */
function paint(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}
