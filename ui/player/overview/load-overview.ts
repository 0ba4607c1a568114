/** The albums that are there as files, asked of the music library page by page. */
import { errorCode } from "../../../shared/errors";
import type { MediaOverviewRow1500, MediaOverviewRows } from "../../../shared/music";
import { MusicNativeError1500, requestMusic1500 } from "../request";

export interface LoadedOverview {
  readonly rows: readonly MediaOverviewRow1500[];
  /** Tells the library which overview the rows are from. */
  readonly revision: number | undefined;
  /** How many recordings belong to no album. */
  readonly unassignedTracks: number;
}

const PAGE_SIZE = 500;
const MOST_ROWS = 200_000;
const MOST_STARTS = 3;

/** Gives what is held already when it is still true. */
export async function loadOverview(held: LoadedOverview, signal: AbortSignal): Promise<LoadedOverview> {
  for (let start = 1; ; start++) {
    try {
      return await loadPages(held, signal);
    } catch (error) {
      // The music changed so often meanwhile that the library has let go of this overview.
      if (errorCode(error) !== "overview_expired" || start === MOST_STARTS) throw error;
    }
  }
}

async function loadPages(held: LoadedOverview, signal: AbortSignal): Promise<LoadedOverview> {
  const rows = new Map<string, MediaOverviewRow1500>();
  let known: Pick<MediaOverviewRows, "revision" | "total" | "unassignedTracks"> | undefined;
  let offset = 0;
  while (offset < (known?.total ?? 1)) {
    const fields = { offset, limit: PAGE_SIZE, ...(known && { revision: known.revision }) };
    const answer = (await requestMusic1500("overview", fields, signal)) as MediaOverviewRows;
    if (!isPage(answer, offset) || (known && known.revision !== answer.revision)) {
      throw new MusicNativeError1500("Invalid media overview");
    }
    if (answer.revision === held.revision) return held;
    for (const row of answer.rows) rows.set(row.id, row);
    offset += answer.rows.length;
    known = answer;
  }
  return {
    rows: [...rows.values()],
    revision: known?.revision,
    unassignedTracks: known?.unassignedTracks ?? 0,
  };
}

function isPage({ rows, total }: MediaOverviewRows, offset: number): boolean {
  const isTotal = Number.isInteger(total) && total >= 0 && total <= MOST_ROWS;
  return isTotal && Array.isArray(rows) && (rows.length > 0 || offset >= total);
}
