/** The library's files in the folder that is shared, by the paths that all computers have in common. */
import type { MusicLocation1500, MusicRecord1500 } from "../../../shared/music";
import type { Library } from "../../library";
import { isUnchanged } from "../../scan/read-file";
import { sleepTurn, visitInTurns } from "../../values";
import { portablePathsOf, trackPathKey } from "./shared-paths";

export interface SongFile {
  readonly path: string;
  readonly location: MusicLocation1500;
}

export interface FoundFile {
  readonly record: MusicRecord1500;
  readonly location: MusicLocation1500;
}

/** By the keys of their paths. */
export type Owners = Map<string, FoundFile | undefined>;

interface SongFiles {
  /** The files of a recording, the first one by its path first. Those that are gone count when there are no others. */
  filesOf(folder: string, record: MusicRecord1500): SongFile[];
  /** The keys of all paths where a recording ever was. */
  placesOf(folder: string, record: MusicRecord1500): string[];
  /** What lies at the paths with these keys; nothing where two recordings claim one. */
  findOwners(folder: string, keys: Iterable<string>): Promise<Owners>;
  /** Takes those of the given owners away whose files were exchanged since the last scan. */
  leaveOutChanged(owners: Owners, keys: Iterable<string>): Promise<void>;
}

export const isPresent = ({ location }: SongFile) => location.available !== false;

export function createSongFiles(library: Library): SongFiles {
  const { catalogue } = library;
  let paths = { folder: "", byRoot: new Map<string, (relativePath: string) => string | undefined>() };

  function pathsOf(folder: string, root: string): (relativePath: string) => string | undefined {
    if (paths.folder !== folder) paths = { folder, byRoot: new Map() };
    const known = paths.byRoot.get(root) ?? portablePathsOf(folder, root);
    paths.byRoot.set(root, known);
    return known;
  }

  function placeOf(folder: string, { relativePath, rootId }: MusicLocation1500): string | undefined {
    if (rootId === "share1990" || !library.sources.isApproved(rootId)) return undefined;
    const root = library.sources.rootOf(rootId);
    return root && pathsOf(folder, root)(relativePath);
  }

  const pathOf = (folder: string, location: MusicLocation1500) =>
    location.superseded ? undefined : placeOf(folder, location);

  return {
    placesOf: (folder, record) =>
      record.locations.flatMap((location) => {
        const place = placeOf(folder, location);
        return place ? [trackPathKey(place)] : [];
      }),

    filesOf(folder, record) {
      const files = new Map<string, SongFile>();
      for (const location of record.locations) {
        const path = pathOf(folder, location);
        if (path && !files.has(trackPathKey(path))) files.set(trackPathKey(path), { path, location });
      }
      const sorted = [...files].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, file]) => file);
      const present = sorted.filter(isPresent);
      return present.length > 0 ? present : sorted;
    },

    async findOwners(folder, keys) {
      const owners: Owners = new Map();
      await visitInTurns(keys, sleepTurn, (key) => owners.set(key, undefined));
      const disputed = new Set<string>();
      await visitInTurns(owners.size > 0 ? [...catalogue.records.values()] : [], sleepTurn, (record) => {
        for (const location of record.locations) {
          const path = pathOf(folder, location);
          const key = path && trackPathKey(path);
          if (!key || !owners.has(key)) continue;
          const other = owners.get(key);
          if (other && other.record !== record) disputed.add(key);
          owners.set(key, { record, location });
        }
      });
      for (const key of disputed) owners.set(key, undefined);
      return owners;
    },

    async leaveOutChanged(owners, keys) {
      const byRoot = new Map<string, [key: string, location: MusicLocation1500][]>();
      await visitInTurns(keys, sleepTurn, (key) => {
        const location = owners.get(key)?.location;
        if (!location?.scanned || location.rootId === "share1990") return;
        const root = library.sources.rootOf(location.rootId) ?? "";
        const others = byRoot.get(root);
        if (others) others.push([key, location]);
        else byRoot.set(root, [[key, location]]);
      });
      for (const [root, files] of byRoot) {
        const paths = files.map(([, { relativePath }]) => relativePath);
        const find = (onProgress: () => void) => library.readers.findFiles(root, paths, { onProgress });
        const statuses = await library.deadline(root, find).catch(() => undefined);
        for (const [index, [key, location]] of files.entries()) {
          const [size = Number.NaN, mtimeMs = Number.NaN] =
            statuses?.subarray(2 * index, 2 * index + 2) ?? [];
          if (size >= 0 && !isUnchanged(location, { size, mtimeMs })) owners.set(key, undefined);
        }
      }
    },
  };
}
