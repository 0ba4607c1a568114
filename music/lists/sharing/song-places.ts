/** What the list sync keeps about the songs of its lists: under which names they are shared, and where they lie. */
import type { Steps } from "../../../shared/steps";
import type { ListFile, ListRows } from "./list-file";
import type { ListSyncState } from "./list-sync-state";
import { trackPathKey } from "./shared-paths";
import { joinPlaces, readSongName, renameSongs, type SongPlaces, songKey } from "./song-names";
import type { KnownSongs, SongNews } from "./song-news";

const SONGS_PER_STEP = 4000;

export function placesOf({ mirror, moved }: ListSyncState): SongPlaces {
  return mirror ? joinPlaces(mirror.places, moved) : moved;
}

export function knownSongs(state: ListSyncState): KnownSongs {
  return { places: placesOf(state), shared: state.mirror?.places ?? new Map(), unmet: state.unmet };
}

/** Whether the user changed something about songs whose paths nobody noted yet. Others may know them by nothing else. */
export function* lacksPlaces(state: ListSyncState): Steps<boolean> {
  const places = placesOf(state);
  const { favorites, playlists } = state.pending;
  const lists = [...playlists.values()].flatMap((row) => ("tracks" in row ? [row.tracks] : []));
  for (const songs of [[...favorites.values()].map(({ path }) => path), ...lists]) {
    for (let start = 0; start < songs.length; start += SONGS_PER_STEP) {
      const some = songs.slice(start, start + SONGS_PER_STEP);
      if (some.some((song) => !places.has(song) && readSongName(song) !== undefined)) return true;
      yield;
    }
  }
  return false;
}

/** A path that another program wrote without the song's name means whom it meant when this computer first saw it. */
export function* nameAsBefore(file: ListFile, mirror: ListFile | undefined): Steps<ListFile> {
  const songs = new Map<string, string>();
  let count = 0;
  for (const [song, path] of mirror?.places ?? []) {
    if (++count % SONGS_PER_STEP === 0) yield;
    if (path !== song && !file.places.has(song)) songs.set(trackPathKey(path), song);
  }
  if (songs.size === 0) return file;
  const places = new Map(file.places);
  const rename = (path: string) => {
    const song = songs.get(trackPathKey(path));
    if (song !== undefined) places.set(song, path);
    return song ?? path;
  };
  return { ...(yield* renameSongs(file, rename)), places };
}

/** Where songs lie by a new shared file, and what it should tell others but doesn't know. */
export function* comparePlaces(
  { mirror, moved, unmet }: ListSyncState,
  shared: ListFile,
  isCopy: boolean,
  lacksOwnWrites: boolean,
): Steps<Pick<ListSyncState, "moved" | "unmet">> {
  const places = new Map(moved);
  const strange = new Set<string>();
  let count = 0;
  for (const [song, path] of shared.places) {
    if (++count % SONGS_PER_STEP === 0) yield;
    const before = mirror?.places.get(song);
    const isNew = before !== path && !moved.has(song);
    if (isNew && lacksOwnWrites && before !== undefined) places.set(song, before);
    // Whoever made the copied notes has been at these places.
    else if (!isCopy && path !== song && (isNew || unmet.has(song))) strange.add(song);
  }
  return { moved: places, unmet: strange };
}

/** Gives songs the better names that the library found. A file also learns where they lie. */
export function* nameSongsAnew<Rows extends ListRows & { readonly places?: SongPlaces }>(
  rows: Rows,
  named: SongNews["named"],
): Steps<Rows> {
  const names = new Map([...named].map(([old, { song }]) => [songKey(old), song]));
  const renamed = yield* renameSongs(rows, (song) => names.get(songKey(song)) ?? song);
  if (!rows.places) return renamed;
  const places = new Map([...named.values()].map(({ path, song }) => [song, path]));
  return { ...renamed, places: joinPlaces(places, rows.places) };
}

/** Notes where songs of the shared file went, and that others were right about some. */
export function takePlaces(state: ListSyncState, { met, moved }: SongNews): ListSyncState {
  if (moved.size === 0 && met.size === 0) return state;
  const unmet = new Set([...state.unmet].filter((song) => !met.has(song)));
  return { ...state, moved: joinPlaces(state.moved, moved), unmet };
}
