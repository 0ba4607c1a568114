/** What is wrong with a table, and where if that is known. Messages are translated line by line. */
export function lineFault(message: string, line: number): Error {
  return new Error(line > 0 ? `${message}\nZeile ${line}` : message);
}
