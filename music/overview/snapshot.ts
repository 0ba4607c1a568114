/** The recordings as they lie on the disk: one row for each album in each folder. */

import type {
  MediaOverviewRow1500,
  MusicLocation1500,
  MusicRecord1500,
  MusicSourceId,
  MusicStats1500,
} from "../../shared/music";
import { artistKey, matchText } from "../../shared/text";
import { checkpoint1970 } from "../lanes";
import type { Library } from "../library";
import { joinPath, keyPath } from "../paths";
import { compareTexts } from "../query/compare";
import { sortedQueryRows } from "../query/sorted-rows";
import { idFor, positive, remember, visitInTurns } from "../values";

export interface OverviewSnapshot {
  /** The catalogue's revision when the overview was begun. */
  readonly revision: number;
  /** Without the paths of their folders on this computer, which `pathOf` gives. */
  readonly rows: readonly MediaOverviewRow1500[];
  pathOf(row: MediaOverviewRow1500): string | undefined;
  /** The ids of each row's files, by the row's id. */
  readonly members: ReadonlyMap<string, readonly string[]>;
  readonly unassignedTracks: number;
  readonly stats: MusicStats1500;
}

/** What the rows of one folder have in common. */
interface Folder {
  readonly relativeFolder: string;
  readonly rootId: MusicSourceId;
  readonly rows: Map<string, MediaOverviewRow1500>;
  /** The album that all files until now name; nothing when they differ or one names none. */
  tagKey: string | undefined;
}

interface Album {
  readonly artist: string;
  readonly album: string;
  readonly albumIds: string[];
  /** Tells it from other albums in the same folder. */
  readonly key: string;
  /** What the tags alone say; nothing where one of the two is missing. */
  readonly tagKey: string | undefined;
}

export const hasAlbum = ({ album, albumIds }: MusicRecord1500) => album.trim() !== "" || albumIds.length > 0;

export async function buildOverview(library: Library): Promise<OverviewSnapshot> {
  const { catalogue, device, sources } = library;
  const { revision } = catalogue;
  const { minimumBitrate } = device.settings;
  const stats = await library.statistics.getStats();
  const members = new Map<string, string[]>();
  const folders = new Map<string, Folder>();
  const albumOf = createAlbumReader();
  const isPermitted = remember((source) => sources.isPermitted(source as MusicSourceId));
  const folderKeyOf = remember(keyPath);
  let unassignedTracks = 0;

  function folderOf({ relativePath, rootId }: MusicLocation1500, tagKey: string | undefined): Folder {
    const path = relativePath.replaceAll("\\", "/");
    const relativeFolder = path.slice(0, Math.max(0, path.lastIndexOf("/")));
    const key = `${rootId}|${folderKeyOf(relativeFolder)}`;
    const known = folders.get(key);
    if (known) {
      if (known.tagKey !== tagKey) known.tagKey = undefined;
      return known;
    }
    const folder = { relativeFolder, rootId, rows: new Map(), tagKey };
    folders.set(key, folder);
    return folder;
  }

  function addRecord(record: MusicRecord1500): void {
    const album = albumOf(record);
    const isAssigned = hasAlbum(record);
    let isCounted = false;
    for (const location of record.locations) {
      if (location.superseded || !isPermitted(location.rootId)) continue;
      isCounted = true;
      const folder = folderOf(location, album.tagKey);
      if (!isAssigned) continue;
      let row = folder.rows.get(album.key);
      if (!row) {
        row = createRow(folder, folderKeyOf(folder.relativeFolder), album, location);
        folder.rows.set(album.key, row);
        members.set(row.id, []);
      }
      addLocation(row, record, location, minimumBitrate);
      members.get(row.id)?.push(location.id);
    }
    if (isCounted && !isAssigned) unassignedTracks++;
  }

  await visitInTurns([...catalogue.records.values()], checkpoint1970, addRecord);

  const rows: MediaOverviewRow1500[] = [];
  await visitInTurns(folders.values(), checkpoint1970, (folder) => {
    for (const row of folder.rows.values()) {
      if (folder.tagKey !== undefined) row.folderKind = "album-folder";
      // A list that grew has room for many more, and the overview stays.
      row.formats = [...row.formats].sort();
      row.recordIds = [...row.recordIds];
      members.set(row.id, [...(members.get(row.id) ?? [])]);
      rows.push(row);
    }
  });
  const compare = compareTexts(library);
  const sorted = await sortedQueryRows(
    rows,
    (a, b) =>
      compare(a.artist, b.artist) ||
      compare(a.album, b.album) ||
      compare(a.relativeFolder, b.relativeFolder) ||
      compare(a.rootId, b.rootId),
    checkpoint1970,
  );
  return { revision, rows: sorted, pathOf: createPathReader(library), members, unassignedTracks, stats };
}

/** A large library has the same names many times. */
function createAlbumReader(): (record: MusicRecord1500) => Album {
  const foldArtist = remember(artistKey);
  const foldAlbum = remember(matchText);
  return ({ album: albumText, albumIds, artist: artistText }) => {
    const [artist, album] = [artistText.trim(), albumText.trim()];
    const links = albumIds.length > 0 ? JSON.stringify([...albumIds].sort()) : "[]";
    const tagged = `${foldArtist(artist)}|${foldAlbum(album)}`;
    return {
      artist,
      album,
      albumIds,
      key: `${album ? `tag|${tagged}` : `links|${[...albumIds].sort().join("|")}`}|links:${links}`,
      tagKey: artist && album ? tagged : undefined,
    };
  };
}

function createRow(
  { relativeFolder, rootId }: Folder,
  folderKey: string,
  { album, albumIds, artist, key }: Album,
  { role }: MusicLocation1500,
): MediaOverviewRow1500 {
  return {
    id: idFor(`overview|${rootId}|${folderKey}|${key}`),
    artist,
    album,
    albumIds,
    association: album ? "album-tags" : "explicit-links",
    rootId,
    sourceRole: role || rootId,
    relativeFolder,
    folderKind: "track-folder",
    recordCount: 0,
    locationCount: 0,
    verifiedCount: 0,
    offlineCount: 0,
    uncheckedCount: 0,
    bitrateMin: null,
    bitrateMax: null,
    knownBitrate: 0,
    unknownBitrate: 0,
    belowMinimum: 0,
    wavCount: 0,
    formats: [],
    recordIds: [],
  };
}

function addLocation(
  row: MediaOverviewRow1500,
  record: MusicRecord1500,
  location: MusicLocation1500,
  minimumBitrate: number,
): void {
  // A record's files come one after another.
  if (row.recordIds.at(-1) !== record.id) {
    row.recordIds.push(record.id);
    row.recordCount++;
  }
  row.locationCount++;
  if (location.available === true) row.verifiedCount++;
  else if (location.available === false) row.offlineCount++;
  else row.uncheckedCount++;

  const format = location.format || record.format;
  if (!row.formats.includes(format)) row.formats.push(format);
  if (format === "wav") {
    row.wavCount++;
    return;
  }
  const bitrate = positive(location.bitrate);
  if (bitrate === null) {
    row.unknownBitrate++;
    return;
  }
  row.knownBitrate++;
  row.bitrateMin = Math.min(row.bitrateMin ?? bitrate, bitrate);
  row.bitrateMax = Math.max(row.bitrateMax ?? bitrate, bitrate);
  if (format === "mp3" && bitrate < minimumBitrate) row.belowMinimum++;
}

/** Gives a row's folder on this computer; nothing for the shared folder, or one that is no longer set. */
function createPathReader({ sources }: Library): (row: MediaOverviewRow1500) => string | undefined {
  const roots = new Map(sources.roots().map(({ id, path }) => [id, path]));
  roots.delete("share1990");
  return ({ relativeFolder, rootId }) => {
    const root = roots.get(rootId);
    return root && relativeFolder ? joinPath(root, relativeFolder) : root;
  };
}
