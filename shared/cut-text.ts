/** The start of a text, at most as long as given; a character outside the basic plane is never cut in half. */
export function cutText(text: string, longest: number): string {
  return text.length <= longest ? text : text.slice(0, longest).replace(/[\ud800-\udbff]$/, "");
}
