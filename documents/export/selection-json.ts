/** The selection as a document that carries its media whole, and says which of their songs were chosen. */

import type { MediaRecord } from "../../records/record";
import type { ListRow } from "../../records/rows";
import type { LongText } from "../../shared/long-text";
import { joinFileText } from "./file-text";
import { drawSelection, type SelectionExportOptions } from "./selection";

export const SELECTION_FORMAT = "KlangfachSelection";

export async function exportSelectionJson(
  records: readonly MediaRecord[],
  options: SelectionExportOptions,
): Promise<LongText> {
  const { sort, withTracks, rows, records: albums } = await drawSelection(records, options);
  const head = {
    format: SELECTION_FORMAT,
    schemaVersion: 2,
    selection: true,
    fullBackup: false,
    includesTracks: withTracks,
    exportedAt: new Date().toISOString(),
    count: albums.length,
    rowCount: rows.length,
    sort,
    filters: options.filters ?? {},
    ...(withTracks && {
      rowOrder:
        "rows reference zero-based original album track indices; album metadata and full track lists are retained",
    }),
  };
  return joinFileText(
    pieces(head, {
      ...(withTracks && { rows: rows.map(rowReference) }),
      albums: albums.map(withTracks ? tracksLast : withoutTracks),
    }),
  );
}

function rowReference({ id, album, track, trackIndex }: ListRow) {
  return { id, albumId: album.id, trackIndex, ...(track?.id && { trackId: track.id }) };
}

function withoutTracks({ tracks: _, ...fields }: MediaRecord) {
  return fields;
}

function tracksLast({ tracks, ...fields }: MediaRecord) {
  return { ...fields, tracks };
}

/** What `JSON.stringify` gives with an indentation of two, entry by entry. */
function* pieces(head: object, lists: Readonly<Record<string, readonly object[]>>): Iterable<string> {
  yield JSON.stringify(head, undefined, 2).slice(0, -2);
  for (const [name, entries] of Object.entries(lists)) {
    yield `,\n  "${name}": [`;
    let separator = "";
    for (const entry of entries) {
      const text = JSON.stringify(entry, undefined, 2).replaceAll("\n", "\n    ");
      yield `${separator}\n    ${text}`;
      separator = ",";
    }
    yield separator ? "\n  ]" : "]";
  }
  yield "\n}";
}
