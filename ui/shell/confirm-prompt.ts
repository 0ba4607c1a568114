/** Asks a question that holds the whole page until it is answered with yes or no. */
export function confirmPrompt(text: string): boolean {
  return window.confirm(text);
}
