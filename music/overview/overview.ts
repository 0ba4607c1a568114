/** Answers what albums there are as files, where they lie, and which recordings belong to none. */
import { CodedError } from "../../shared/errors";
import type {
  MediaOverviewLocation1500,
  MediaOverviewRows,
  MediaOverviewTrack1500,
  MediaOverviewTracks,
  MusicLocation1500,
  MusicRecord1500,
} from "../../shared/music";
import { norm } from "../../shared/text";
import { checkpoint1970 } from "../lanes";
import type { CataloguedLocation, Library, MusicFields, MusicHandlers } from "../library";
import { compareTexts } from "../query/compare";
import { sortedQueryRows } from "../query/sorted-rows";
import { pageOf, positive, trackOrdinal, visitInTurns } from "../values";
import { buildOverview, hasAlbum, type OverviewSnapshot } from "./snapshot";

export interface Overview {
  readonly actions: MusicHandlers<"overview">;
}

/** Who pages through an overview sees the same rows until the end, although the catalogue goes on. */
const MOST_SNAPSHOTS = 2;
const USUAL_PAGE = 100;
const LONGEST_PAGE = 500;

/**
 * The held snapshots belong to this one library; `choose` picks among them, and `renew` adds to
 * them.
 */
export function createOverview(library: Library): Overview {
  const { catalogue } = library;
  const compare = compareTexts(library);
  /** The newest stands last. */
  let snapshots: readonly OverviewSnapshot[] = [];

  async function renew(): Promise<OverviewSnapshot> {
    // Ratings and playlists change nothing here, and leave the caches as they are.
    const { caches } = catalogue;
    caches.overview ??= await buildOverview(library);
    const { overview } = caches;
    // A snapshot with the same revision is replaced, not doubled: 5 and 6 with 6 again stay 5 and
    // 6, and 7 then leaves 6 and 7.
    const others = snapshots.filter(({ revision }) => revision !== overview.revision);
    snapshots = [...others, overview].slice(-MOST_SNAPSHOTS);
    return overview;
  }

  async function choose({ offset, revision, rowId }: MusicFields): Promise<OverviewSnapshot> {
    if (revision !== undefined) {
      // A page of another snapshot could skip or repeat rows, so a revision no longer held is
      // refused rather than replaced by the newest.
      const held = snapshots.find((snapshot) => snapshot.revision === revision);
      if (held) return held;
      throw new CodedError("overview_expired", "Media overview changed; reload its first page");
    }
    const newest = snapshots.at(-1);
    // Written as "not above 0" because a missing offset becomes NaN, which counts as the first
    // page; 0.7 is cut to 0 and does too.
    const isFirstPage = rowId === undefined && !(Math.trunc(Number(offset)) > 0);
    // Without a revision, later pages and a row's tracks keep to the newest snapshot, so that a
    // change in between doesn't move them.
    return newest && !isFirstPage ? newest : renew();
  }

  function rowsPage(snapshot: OverviewSnapshot, fields: MusicFields): MediaOverviewRows {
    const { pathOf, revision, rows, stats, unassignedTracks } = snapshot;
    // Paths are added to copies, after the page is cut, so the snapshot's own rows stay as they
    // are.
    const page = pageOf(rows, fields, USUAL_PAGE, LONGEST_PAGE).map((row) => {
      const path = pathOf(row);
      return path === undefined ? row : { ...row, path };
    });
    return { rows: page, total: rows.length, unassignedTracks, stats, revision };
  }

  /** A row's files as they are now; some may have gone meanwhile, or belong to another recording. */
  async function rowTracks(snapshot: OverviewSnapshot, fields: MusicFields): Promise<MediaOverviewTracks> {
    // An unknown row id gives an empty answer, not an error.
    const members = snapshot.members.get(String(fields.rowId)) ?? [];
    const files = members
      .map((id) => catalogue.locations.get(id))
      .filter((file) => file !== undefined && !file.location.superseded) as CataloguedLocation[];
    const sorted = await sortedQueryRows(
      files,
      (a, b) =>
        trackOrdinal(a.record.discNumber) - trackOrdinal(b.record.discNumber) ||
        trackOrdinal(a.record.trackNumber) - trackOrdinal(b.record.trackNumber) ||
        compare(a.record.title, b.record.title) ||
        compare(a.location.relativePath, b.location.relativePath),
      checkpoint1970,
    );
    const tracks = pageOf(sorted, fields, USUAL_PAGE, LONGEST_PAGE).map(fileTrack);
    // The snapshot's revision, not the catalogue's, lets the reader go on with the same rows.
    return { tracks, total: sorted.length, revision: snapshot.revision };
  }

  // Searches the live catalogue without a snapshot, which is why the answer bears the catalogue's
  // present revision.
  async function unassignedTracks(fields: MusicFields): Promise<MediaOverviewTracks> {
    const query = norm(fields.unassignedQuery);
    const words = query.split(" ").filter(Boolean);
    const joined = words.join("");
    const found: MusicRecord1500[] = [];
    // The list is copied first, so records that come or go between turns don't alter the walk.
    await visitInTurns([...catalogue.records.values()], checkpoint1970, (record) => {
      if (hasAlbum(record)) return;
      const names = record.locations
        .filter(({ superseded }) => !superseded)
        .map(({ relativePath }) => relativePath.split(/[\\/]/).at(-1));
      if (names.length === 0) return;
      const text = norm([record.artist, record.title, ...names].join(" "));
      // For "help the" the order of the words doesn't matter; "thebeatles" can match once the
      // spaces are gone from the text. An empty query has no words, so `every` holds and whatever
      // got this far is found.
      if (words.every((word) => text.includes(word)) || text.replaceAll(" ", "").includes(joined)) {
        found.push(record);
      }
    });
    // The id settles ties, so that equal artists and titles keep their order from page to page.
    const sorted = await sortedQueryRows(
      found,
      (a, b) => compare(a.artist, b.artist) || compare(a.title, b.title) || compare(a.id, b.id),
      checkpoint1970,
    );
    const tracks = pageOf(sorted, fields, USUAL_PAGE, LONGEST_PAGE).map(recordTrack);
    return { tracks, total: sorted.length, revision: catalogue.revision };
  }

  return {
    actions: {
      async overview(fields) {
        // Tested by type, as an empty query is a request, too; it goes before `rowId` and needs no
        // snapshot.
        if (typeof fields.unassignedQuery === "string") return unassignedTracks(fields);
        const snapshot = await choose(fields);
        return typeof fields.rowId === "string" ? rowTracks(snapshot, fields) : rowsPage(snapshot, fields);
      },
    },
  };
}

function overviewLocation(record: MusicRecord1500, location: MusicLocation1500): MediaOverviewLocation1500 {
  const { available, bitrate, format, id, relativePath, role, rootId } = location;
  // An empty role or format falls back like a missing one, whereas `available` is left out only
  // when undefined: null, for not checked, is passed on.
  return {
    id,
    rootId,
    role: role || rootId,
    relativePath,
    ...(available !== undefined && { available }),
    bitrate: positive(bitrate),
    format: format || record.format,
  };
}

/**
 * One track for each file: a recording with two files in a row comes twice, with the same `id` and
 * different `locationId`.
 */
function fileTrack({ location, record }: CataloguedLocation): MediaOverviewTrack1500 {
  const file = overviewLocation(record, location);
  const { id, role, ...facts } = file;
  return {
    ...facts,
    id: record.id,
    title: record.title,
    artist: record.artist,
    locationId: id,
    sourceRole: role,
    locations: [file],
  };
}

/**
 * One track for each recording, with the recording's own format and bitrate.
 */
function recordTrack(record: MusicRecord1500): MediaOverviewTrack1500 {
  const { artist, bitrate, format, id, locations, title } = record;
  return {
    id,
    title,
    artist,
    format,
    bitrate: positive(bitrate),
    locations: locations
      .filter(({ superseded }) => !superseded)
      .map((location) => overviewLocation(record, location)),
  };
}
