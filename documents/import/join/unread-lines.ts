/** What a person should know of lines in a workbook that no import reads. */
import { DATA_HEADERS } from "../../export/columns";
import type { WorkbookTable } from "../../sheets/workbook-table";

/** So many names follow a message. */
const MOST_NAMED = 20;

export function nameAll(message: string, names: readonly string[]): string[] {
  const named = names.slice(0, MOST_NAMED).map((name) => `„${name}“`);
  if (names.length > MOST_NAMED) named.push(`+ ${names.length - MOST_NAMED}`);
  return named.length > 0 ? [message + named.join(", ")] : [];
}

/** Of these songs nobody can tell where they belong. */
export const nameLostSongs = (titles: readonly string[]): string[] =>
  nameAll("Lieder ohne ihr Medium werden nicht übernommen: ", titles);

/** Somebody has written these on a sheet that only tells more of the media in the list. */
export const nameLostMedia = (titles: readonly string[]): string[] =>
  nameAll("Neue Medien gehören in die Liste aller Medien, nicht nur auf ein anderes Blatt: ", [
    // A cassette has a line for each of its contents.
    ...new Set(titles),
  ]);

const SHEETS_TOGETHER = "Diese Blätter kommen zusammen; ein einzelnes wählst du über „Tabellenblatt“: ";
const SHEETS_UNREAD = "Weitere Blätter liest du danach über „Tabellenblatt“ ein: ";

/** A person should know where the media come from, and which sheets gave none. */
export function nameSheets(read: readonly WorkbookTable[], unread: readonly WorkbookTable[]): string[] {
  const [names = [], others = []] = [read, unread].map((sheets) => sheets.map(({ name }) => name));
  if (names.length === 0) return [];
  return [...(names.length > 1 ? nameAll(SHEETS_TOGETHER, names) : []), ...nameAll(SHEETS_UNREAD, others)];
}

const PRINT_LIST_UNREAD =
  "Das erste Blatt ist nur zum Drucken da. Was du dort geändert hast, wird nicht übernommen; die anderen Blätter zählen.";

/** For when the sheet that opens first says something that no other does. */
export function adviceForPrintList([first, ...others]: readonly WorkbookTable[]): string[] {
  // Nothing but what was chosen stands in its first line.
  if (first?.headers.filter((header) => header !== "").length !== 1) return [];
  // It breaks long texts into lines, and joins the title of a book with that of its series.
  const bare = (text: string) => text.replace(/\s/g, "");
  const readable = others.filter(({ headers }) => headers[0] !== DATA_HEADERS[0]);
  const known = new Set(readable.flatMap(({ rows }) => rows.flat().map(bare)));
  const isKnown = (text: string) =>
    known.has(bare(text)) || text.split("·").every((part) => known.has(bare(part)));
  // Then come the columns, and a line above each shelf.
  const lines = first.rows.slice(1).filter((row) => row.filter((text) => text !== "").length > 1);
  const isEdited = lines.some((row) => row.some((text) => text !== "" && !isKnown(text)));
  return isEdited ? [PRINT_LIST_UNREAD] : [];
}
