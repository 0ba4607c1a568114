/** What the user says about titles: their genres, their languages, and the media of the shelf that hold them. */

import { derived } from "../../../records/derived";
import { displayTitle, recordArtist } from "../../../records/display";
import type { MediaRecord } from "../../../records/record";
import type { ManyUpdates, MusicGenre1500, MusicRecord1500 } from "../../../shared/music";
import { foldText } from "../../../shared/text";
import { uniqueNonEmpty } from "../list-values";
import type { MusicPage } from "../page/state";
import { fetchMusicRecord1500, requestMusic1500, updateMusicRecord1500 } from "../request";

interface TitleDetails {
  genres: string[];
  languages: string[];
  albumIds: string[];
}

export type EditedGenre = Omit<MusicGenre1500, "tagAliases">;

/** Tags may name a genre where the library knows it by its id. */
export function titleDetails(record: MusicRecord1500, genres: readonly MusicGenre1500[]): TitleDetails {
  const idOf = (value: string) =>
    genres.find(({ id, name }) => id === value || foldText(name) === foldText(value))?.id ?? value;
  return {
    genres: uniqueNonEmpty(record.genres.map(idOf)),
    languages: [...record.languages],
    albumIds: [...record.albumIds],
  };
}

/** What media and the albums of recordings are compared by. */
export const mediumName = derived((medium: MediaRecord) =>
  [recordArtist(medium), displayTitle(medium)].map(foldText).join("\n"),
);

/** Nothing when the artist or the album is unknown. */
export function albumName({ album, artist }: Pick<MusicRecord1500, "album" | "artist">): string | undefined {
  const names = [artist, album].map(foldText);
  return names.includes("") ? undefined : names.join("\n");
}

/** The media whose artist and title are those of the recording's album. */
export function suggestMedia(
  record: Pick<MusicRecord1500, "album" | "artist">,
  collection: readonly MediaRecord[],
): string[] {
  const wanted = albumName(record);
  return collection.filter((medium) => mediumName(medium) === wanted).map(({ id }) => id);
}

/** Saves something and says so; the dialog stays open with its contents when it fails. */
async function save(
  page: MusicPage,
  dialog: Parameters<MusicPage["closeDialog"]>[0],
  task: () => Promise<string | undefined>,
): Promise<void> {
  await page.runMusicTask1500(async () => {
    const notice = await task();
    page.closeDialog(dialog);
    page.state.set({ successNotice: notice ?? page.text("saved") });
    page.refreshMusicList1500();
  });
}

export function saveDetails(page: MusicPage, id: string, details: TitleDetails): Promise<void> {
  return save(page, "details", async () => {
    page.replaceRecord((await updateMusicRecord1500(id, details)).record);
    return undefined;
  });
}

/** Saves the same about many titles, all or none of them; gives how many there were. */
async function saveMany(page: MusicPage, ids: readonly string[], updates: ManyUpdates): Promise<number> {
  const { updated } = await requestMusic1500("updateMany", { ids: [...ids], ...updates });
  const current = page.player.getState().recordId;
  if (current && ids.includes(current)) {
    const { record } = await fetchMusicRecord1500(current);
    if (record) page.replaceRecord(record);
  }
  page.loadMusicStatus1500().catch(() => undefined);
  return updated;
}

/** Adds media to the links that each title has already. */
export function linkTitles(
  page: MusicPage,
  ids: readonly string[],
  albumIds: readonly string[],
): Promise<void> {
  return save(page, "links", async () => {
    await saveMany(page, ids, { addedAlbumIds: [...albumIds] });
    page.state.set({ selection: new Set() });
    return undefined;
  });
}

export function assignLanguages(page: MusicPage, languages: readonly string[]): Promise<void> {
  return save(page, "languages", async () => {
    const count = await saveMany(page, [...page.state.get().selection], { languages: [...languages] });
    return page.text("assignedLanguages", { count });
  });
}

export function assignGenres(page: MusicPage, genres: readonly string[], keepGenres: boolean): Promise<void> {
  return save(page, "titleGenres", async () => {
    const ids = [...page.state.get().selection];
    const count = await saveMany(page, ids, { genres: [...genres], keepGenres });
    return page.text("assignedGenres", { count });
  });
}

/** Chooses all titles that the list has found, also those that it hasn't loaded yet. */
export async function selectAllResults(page: MusicPage): Promise<void> {
  await page.runMusicTask1500(async () => {
    const { recordIds } = await page.queryList1500({ idsOnly: true });
    page.state.set({ selection: new Set(recordIds) });
  });
}

/** Opens the editor with the library's list, unless the user went elsewhere meanwhile. */
export async function openGenres(page: MusicPage): Promise<void> {
  await page.runMusicTask1500(async () => {
    const { genres } = await requestMusic1500("genres", { operation: "list" });
    const { mode, visible } = page.state.get();
    if (visible && mode === "management") page.openDialog({ genres });
  });
}

/** The library takes genres that the list lacks from all titles, but not those that a scan added meanwhile. */
export function saveGenres(
  page: MusicPage,
  opened: readonly MusicGenre1500[],
  edited: readonly EditedGenre[],
): Promise<void> {
  return save(page, "genres", async () => {
    const { genres } = await requestMusic1500("genres", {
      operation: "save",
      genres: edited.map(({ enabled, id, name }) => ({ enabled, id, name: name.trim() })),
      seen: opened.map(({ id }) => id),
    });
    page.state.set({ genres });
    return undefined;
  });
}
