import { afterEach, beforeEach, expect, test } from "vitest";
import type { MediaRecord } from "../../../records/record";
import type { MusicGenre1500, MusicRecord1500 } from "../../../shared/music";
import { createMusicPage } from "../page/create-page";
import type { MusicPage } from "../page/state";
import { failure, installMusicHost, type TestMusicHost, testStatus } from "../testing/music-host";
import type { PlayerFacade1500 } from "../use-music-player";
import { assignGenres, linkTitles, openGenres, saveGenres, suggestMedia, titleDetails } from "./metadata";

let host: TestMusicHost;
let page: MusicPage;
let genres: MusicGenre1500[];

const genre = (id: string, name = id): MusicGenre1500 => ({ id, name, enabled: true, tagAliases: [] });

beforeEach(() => {
  genres = [genre("pop"), genre("jazz")];
  host = installMusicHost({
    genres(fields) {
      if (fields.operation === "save") genres = (fields.genres ?? []).map(({ id, name }) => genre(id, name));
      return { genres, enabledGenreIds: [] };
    },
    updateMany({ ids }) {
      if (ids.includes("gone")) throw failure("not_found");
      return { updated: ids.length };
    },
  });
  page = createMusicPage({
    player: { getState: () => ({ recordId: null }) } as unknown as PlayerFacade1500,
    language: () => "de",
    collection: () => [],
  });
  page.state.set({ mode: "management", visible: true, status: testStatus() });
});
afterEach(() => host.remove());

test("the library learns which genres the editor knew, and which it saves", async () => {
  await openGenres(page);
  await saveGenres(page, page.state.get().dialogs.genres ?? [], [genre("pop", " Pop "), genre("user-1")]);
  expect(host.asked.at(-1)?.fields).toMatchObject({
    genres: [{ id: "pop", name: "Pop" }, { id: "user-1" }],
    seen: ["pop", "jazz"],
  });
  expect(page.state.get().dialogs.genres).toBeUndefined();
});

test("genres that arrive after the user left don't open their editor", async () => {
  const opening = openGenres(page);
  page.state.set({ mode: "player" });
  await opening;
  expect(page.state.get().dialogs.genres).toBeUndefined();
});

test("what is said of many titles is one request, and one that fails leaves the dialog open", async () => {
  page.state.set({ selection: new Set(["one", "two"]) });
  page.openDialog({ titleGenres: true, links: ["one", "gone"] });
  await assignGenres(page, ["pop"], true);
  expect(page.state.get()).toMatchObject({ successNotice: "Genre für 2 Titel gespeichert" });
  await linkTitles(page, ["one", "gone"], ["cd"]);
  expect(page.state.get()).toMatchObject({
    errorNotice: expect.stringMatching(/./),
    dialogs: { links: ["one", "gone"], titleGenres: undefined },
  });
  const saved = host.asked.filter(({ action }) => action === "updateMany").map(({ fields }) => fields);
  expect(saved).toMatchObject([
    { ids: ["one", "two"], genres: ["pop"], keepGenres: true },
    { ids: ["one", "gone"], addedAlbumIds: ["cd"] },
  ]);
});

test("media are suggested by artist and album, and genres known by their names", () => {
  const medium = (id: string, artist: string, title: string) =>
    ({ id, artist, title, kind: "CD" }) as MediaRecord;
  const collection = [medium("1", "Mira Tal", "Straße"), medium("2", "Mira Tal", "Sommer")];
  expect(suggestMedia({ artist: "MIRA TAL", album: "Strasse" }, collection)).toEqual(["1"]);
  expect(suggestMedia({ artist: "", album: "Strasse" }, collection)).toEqual([]);
  const tagged = {
    genres: ["JAZZ", "jazz", "Neues"],
    languages: [],
    albumIds: [],
  } as unknown as MusicRecord1500;
  expect(titleDetails(tagged, genres).genres).toEqual(["jazz", "Neues"]);
});
