/** What a printed list says about each medium or track. */

import { derived } from "../../../records/derived";
import { briefTitle, displayTitle, recordArtist, trackArtist } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import { listRowsInSteps } from "../../../records/list-rows";
import { locationNumber } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import type { ListRow } from "../../../records/rows";
import { isSet, type SearchFilters } from "../../../records/search-filters";
import type { PrintColumn } from "../../../records/settings/print-template";
import { defaultSort, type SortCriterion } from "../../../records/sort";
import { discCount } from "../../../records/statistics";
import type { Steps } from "../../../shared/steps";

export type PrintRow1200 = Readonly<Record<PrintColumn, string>>;

/** Whoever sets up a list changes everything but its rows, letter by letter. */
const lastRows = derived((_records: readonly MediaRecord[]) => ({
  name: "",
  rows: [] as readonly PrintRow1200[],
}));

export function* printRows1200(
  records: readonly MediaRecord[],
  locale = "de-DE",
  includeTracks = false,
  sort: readonly SortCriterion[] = defaultSort,
  filters?: SearchFilters,
): Steps<readonly PrintRow1200[]> {
  const last = lastRows(records);
  const name = JSON.stringify([locale, includeTracks, sort, filters]);
  if (last.name !== name) {
    const listed = yield* listRowsInSteps(records, {
      sort,
      locale,
      includeTracks,
      ...(filters && { filters }),
    });
    const readRow = rowReader(locale);
    const rows: PrintRow1200[] = [];
    for (const row of listed) {
      rows.push(readRow(row));
      if (rows.length % ROWS_OF_STEP === 0) yield;
    }
    Object.assign(last, { name, rows });
  }
  return last.rows;
}

/** Whether a search is also about the tracks of what it finds, and leaves out the others. */
export function choosesTracks(filters: SearchFilters | undefined): boolean {
  return isSet(filters?.track?.trim()) || isSet(filters?.artist?.trim());
}

const ROWS_OF_STEP = 200;

const readers = new Map<string, (row: ListRow) => PrintRow1200>();

/** What a medium says is kept beside it, because another order or choice changes nothing of it. */
function rowReader(locale: string): (row: ListRow) => PrintRow1200 {
  let reader = readers.get(locale);
  if (reader === undefined) {
    const speeds = new Intl.NumberFormat(locale, { maximumFractionDigits: 2 });
    const mediumRow = derived((row: ListRow) => printRow(row, speeds));
    reader = (row) => (row.track ? printRow(row, speeds) : mediumRow(row));
    readers.set(locale, reader);
  }
  return reader;
}

/** A row that is higher than a page would keep the whole list from being printed. */
const LONGEST_TITLE = 600;

function printTitle(record: MediaRecord): string {
  if (record.kind !== "Buch") return briefTitle(record, LONGEST_TITLE);
  return joinTexts([record.series, record.book?.volume_label, displayTitle(record)]);
}

function printRow({ album, track }: ListRow, speeds: Intl.NumberFormat): PrintRow1200 {
  const hasCounter = album.kind === "MC" || album.kind === "TB" || album.kind === "VC";
  return {
    shelf: album.shelf,
    position: locationNumber(album),
    kind: kindLabel(album),
    artist: recordArtist(album),
    title: printTitle(album),
    year: album.year,
    count: String(discCount(album) ?? ""),
    genres: album.genres?.join(", ") ?? "",
    styles: album.styles?.join(", ") ?? "",
    speed: album.kind === "TB" && album.tape_speed ? `${speeds.format(album.tape_speed)} cm/s` : "",
    song: track ? joinTexts([track.title, track.group]) : "",
    trackPosition: track?.position ?? "",
    trackArtist: track ? trackArtist(album, track) : "",
    duration: track?.duration ?? "",
    counter: (hasCounter && track?.counter) || "",
  };
}

function joinTexts(texts: readonly (string | undefined)[]): string {
  return texts.filter(Boolean).join(" · ");
}
