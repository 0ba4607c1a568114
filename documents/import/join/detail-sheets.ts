/** What somebody has written into an exported workbook's sheets for books and for video cassettes. */
import { volumeTypes } from "../../../records/media-labels";
import type { BookDetails } from "../../../records/record";
import { LANGUAGES } from "../../../shared/languages";
import { translateChain } from "../../../texts/translate";
import {
  BOOK_ID,
  bookColumns,
  CASSETTE_ID,
  cassetteColumns,
  contentColumns,
  contentKinds,
} from "../../export/detail-sheets";
import type { WorkbookTable } from "../../sheets/workbook-table";
import type { AlbumFields } from "../candidate";
import { normalizeHeaderText } from "../understand/fields";
import type { SongCells } from "../understand/song-cells";
import { placeOf } from "./join-lines";

type Cells = Readonly<Record<string, string>>;

export interface DetailLine {
  /** The columns that the sheet still has. */
  own: Cells;
  /** On the sheet for cassettes: one of what is on them. */
  content?: Cells;
}

/** By the id of their medium. */
export function readDetailLines(
  tables: readonly WorkbookTable[],
): ReadonlyMap<string, readonly DetailLine[]> {
  const lines = new Map<string, DetailLine[]>();
  for (const { headers, rows } of tables) {
    const id = headers.find((header) => header === BOOK_ID || header === CASSETTE_ID);
    if (!id) continue;
    const own = findFields(headers, id === BOOK_ID ? bookColumns : cassetteColumns);
    const content = id === CASSETTE_ID && findFields(headers, contentColumns);
    for (const row of rows) {
      const line = { own: readFields(own, row), ...(content && { content: readFields(content, row) }) };
      const medium = row[headers.indexOf(id)] ?? "";
      const known = lines.get(medium);
      if (known) known.push(line);
      else lines.set(medium, [line]);
    }
  }
  return lines;
}

/** What each column shows, in whatever language the file is. */
export function findFields(headers: readonly string[], titles: Cells): readonly (string | undefined)[] {
  const fields = new Map(
    Object.entries(titles).flatMap(([field, title]) =>
      LANGUAGES.map((language) => [normalizeHeaderText(translateChain(language, title)), field] as const),
    ),
  );
  return headers.map((header) => fields.get(normalizeHeaderText(header)));
}

const readFields = (fields: readonly (string | undefined)[], row: readonly string[]): Cells =>
  Object.fromEntries(fields.flatMap((field, column) => (field ? [[field, row[column] ?? ""]] : [])));

/** The key whose German word the text says in some language. */
function keyOf<Key extends string>(words: Readonly<Record<Key, string>>, text: string): Key | undefined {
  const word = normalizeHeaderText(text);
  return (Object.keys(words) as Key[]).find((key) =>
    LANGUAGES.some((language) => normalizeHeaderText(translateChain(language, words[key])) === word),
  );
}

/** The titles of lines that speak of no medium in the list. */
export const titlesOf = (lines: readonly DetailLine[]): string[] =>
  lines.flatMap(({ own, content }) => own.title || content?.title || []);

/** Whoever copies a line and gives it another title and place means another medium. */
export function isOfMedium({ own }: DetailLine, medium: { place: string; title: string }): boolean {
  return own.title === undefined || own.title === medium.title || placeOf(own) === medium.place;
}

/** What the lines say of a medium, which of their cells are empty, and the columns with words that aren't understood. */
export function readDetails(lines: readonly DetailLine[], { book, video }: AlbumFields) {
  const emptied = new Set<string>();
  const unread = new Set<string>();
  const said = lines.map(({ own }): AlbumFields => {
    const filled = Object.entries(own).filter(([field, text]) => text !== "" || !emptied.add(field));
    // The list of all media shows these as well.
    const { title, series, year, shelf, position, ...cells } = Object.fromEntries(filled);
    const shared = { title, series, year, shelf, position, artist: cells.author };
    const { tape_type, volume_type: word, ...texts } = cells;
    if (tape_type) return { ...shared, video: { ...video, tape_type } };
    const volume_type = word && keyOf(volumeTypes, word);
    if (word && !volume_type) unread.add(bookColumns.volume_type);
    if (Object.keys(cells).length === 0) return shared;
    const details = { ...book, ...texts, ...(volume_type && { volume_type }) } as BookDetails;
    if (details.volume_label === book?.volume_label) return { ...shared, book: details };
    const number = Number.parseFloat(details.volume_label ?? "");
    return { ...shared, book: { ...details, volume_sort: Number.isFinite(number) ? number : null } };
  });
  return { said, emptied: [...emptied], unread: [...unread] };
}

/** The cells of what is on a cassette; the kind as it is stored. */
export function readContentCells(content: Cells, unread: Set<string>): SongCells {
  const { video_kind: word, ...cells } = content;
  if (word === undefined) return cells;
  const kind = keyOf(contentKinds, word);
  if (word && !kind) unread.add(contentColumns.video_kind);
  // Nobody has to say of a clip that it is one.
  return word && !kind ? cells : { video_kind: kind ?? "", ...cells };
}
