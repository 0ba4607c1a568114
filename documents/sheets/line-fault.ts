/** What is wrong with a table, and where if that is known. Messages are translated line by line. */
export function lineFault(message: string, lines: readonly number[], hasMore = false): Error {
  const known = lines.filter((line) => line > 0).join(", ");
  return new Error(known ? `${message}\nZeile ${known}${hasMore ? " …" : ""}` : message);
}
