import type { BookDetails, MediaRecord } from "../../../records/record";

/** A volume of a comic series, as its publisher lists it. */
export interface ZodozudaCatalogEntry {
  id: string;
  title: string;
  series: string;
  edition: string;
  publisher: string;
  binding: string;
  volume_label: string | null;
  volume_sort: number | null;
  volume_type: NonNullable<BookDetails["volume_type"]>;
  isbn?: string;
}

export async function loadZodozudaCatalog1200(): Promise<ZodozudaCatalogEntry[]> {
  const answer = await fetch("/data/zodozuda-catalog1200.json");
  const entries: unknown = answer.ok && (await answer.json());
  if (!Array.isArray(entries)) throw new Error("The catalogue is no list");
  return entries;
}

/** The catalogue knows no year that is certain, so a book's own one goes too. */
export function takeFromCatalog(record: MediaRecord, entry: ZodozudaCatalogEntry): MediaRecord {
  const { title, series, edition, publisher, binding, volume_label, volume_sort, volume_type, isbn } = entry;
  return {
    ...record,
    title,
    series,
    year: "",
    book: {
      ...record.book,
      edition,
      publisher,
      binding,
      volume_label: volume_label ?? "",
      volume_sort,
      volume_type,
      isbn: isbn ?? "",
    },
  };
}
