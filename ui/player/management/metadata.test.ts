import { afterEach, beforeEach, expect, test } from "vitest";
import type { MusicGenre1500, MusicRecord1500 } from "../../../shared/music";
import type { MediaRecord } from "../../collection/rules/record";
import { createMusicPage } from "../page/create-page";
import type { MusicPage } from "../page/state";
import { failure, installMusicHost, type TestMusicHost, testStatus } from "../testing/music-host";
import type { PlayerFacade1500 } from "../use-music-player";
import { linkTitles, openGenres, saveGenres, suggestMedia, titleDetails } from "./metadata";

let host: TestMusicHost;
let page: MusicPage;
let genres: MusicGenre1500[];
const albumIds = new Map<string, string[]>();

const genre = (id: string, name = id): MusicGenre1500 => ({ id, name, enabled: true, tagAliases: [] });
const record = (id: string) => ({ id, albumIds: albumIds.get(id) ?? [] }) as unknown as MusicRecord1500;

beforeEach(() => {
  genres = [genre("pop"), genre("jazz")];
  host = installMusicHost({
    genres(fields) {
      if (fields.operation === "save") genres = (fields.genres ?? []).map(({ id, name }) => genre(id, name));
      return { genres, enabledGenreIds: [] };
    },
    record: ({ id }) => ({ record: record(id) }),
    update({ albumIds: linked = [], id }) {
      if (id === "gone") throw failure("not_found");
      albumIds.set(id, linked);
      return { record: record(id) };
    },
  });
  page = createMusicPage({
    player: {} as PlayerFacade1500,
    language: () => "de",
    collection: () => [],
  });
  page.state.set({ mode: "management", visible: true, status: testStatus() });
});
afterEach(() => host.remove());

test("saving genres keeps those that a scan added while the editor was open", async () => {
  await openGenres(page);
  const opened = page.state.get().dialogs.genres ?? [];
  genres = [...genres, genre("tango")];
  await saveGenres(page, opened, [genre("pop", " Pop "), genre("user-1", "Eigenes")]);
  expect(genres.map(({ id, name }) => [id, name])).toEqual([
    ["pop", "Pop"],
    ["user-1", "Eigenes"],
    ["tango", "tango"],
  ]);
  expect(page.state.get().dialogs.genres).toBeUndefined();
});

test("genres that arrive after the user left don't open their editor", async () => {
  const opening = openGenres(page);
  page.state.set({ mode: "player" });
  await opening;
  expect(page.state.get().dialogs.genres).toBeUndefined();
});

test("links are added to those that each title has, up to the first title that fails", async () => {
  albumIds.set("one", ["lp"]).set("two", ["cd"]);
  page.openDialog({ links: ["one", "two", "gone", "three"] });
  await linkTitles(page, ["one", "two", "gone", "three"], ["cd"]);
  expect([...albumIds]).toEqual([
    ["one", ["lp", "cd"]],
    ["two", ["cd"]],
  ]);
  expect(page.state.get()).toMatchObject({
    errorNotice: expect.stringMatching(/./),
    dialogs: { links: ["one", "two", "gone", "three"] },
  });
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
