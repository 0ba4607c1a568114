/** A table as texts, whatever file it came from. */
export interface WorkbookTable {
  /** The sheet's; "CSV" for a text file. */
  name: string;
  headers: string[];
  /** Rows with any text; each at least as long as the headers. */
  rows: string[][];
  /** Of a text table: it isn't as the program writes them, with each cell in quotes. */
  isRewritten?: boolean;
}
