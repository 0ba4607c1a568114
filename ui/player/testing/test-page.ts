/** The music page's model over a small library in memory, and a player with a clock of its own. */
import type { Language } from "../../../shared/languages";
import type { MusicPlaylist1500, MusicQuery1500, MusicRecord1500 } from "../../../shared/music";
import { PASSING } from "../../shell/base/storage";
import { createTestPlayer } from "../engine/testing/test-engine";
import { createMusicPage } from "../page/create-page";
import { installMusicHost, testStatus } from "./music-host";

export function makeTitles(count: number): MusicRecord1500[] {
  return Array.from({ length: count }, (_, number) => ({
    id: `t${number}`,
    title: `Titel ${number}`,
    artist: "Mira Tal",
    album: "Sommer",
    year: 1987,
    format: "mp3",
    bitrate: 192_000,
    durationSec: 100,
    genres: [],
    languages: ["de"],
    albumIds: [],
    locations: [],
    favourite: false,
    topFavourite110: false,
    disliked: false,
  })) as unknown as MusicRecord1500[];
}

export interface TestPageOptions {
  titles?: MusicRecord1500[];
  playlists?: MusicPlaylist1500[];
  language?: Language;
}

export function startTestPage({
  language = "de",
  playlists = [],
  titles = makeTitles(3),
}: TestPageOptions = {}) {
  // The page of an earlier test may have kept its list in an idle moment after its end.
  for (const key of Object.keys(localStorage)) if (key.startsWith(PASSING)) localStorage.removeItem(key);
  const library = { titles, playlists };
  const find = (id: string) => library.titles.find((title) => title.id === id);

  function matches(query: MusicQuery1500) {
    const asked = query.recordIds ? new Set(query.recordIds) : undefined;
    return library.titles.filter(
      ({ artist, disliked, favourite, id, title, topFavourite110 }) =>
        (!asked || asked.has(id)) &&
        `${title} ${artist}`.toLowerCase().includes((query.q ?? "").toLowerCase()) &&
        !(query.excludeDisliked && disliked) &&
        !(query.dislikedOnly1900 && !disliked) &&
        !(query.favourite && !favourite) &&
        !(query.topFavourite110 && !topFavourite110),
    );
  }

  const host = installMusicHost({
    status: () => testStatus(),
    genres: () => ({ genres: [], enabledGenreIds: [] }),
    query(query) {
      const found = matches(query);
      const { idsOnly, limit = 100, offset = 0 } = query;
      const total = found.length;
      if (idsOnly) return { records: [], recordIds: found.map(({ id }) => id), total };
      return { records: found.slice(offset, offset + limit), total };
    },
    record: ({ id }) => ({ record: find(id) ?? null }),
    recordsForQueue: ({ ids }) => ({ records: library.titles.filter(({ id }) => ids.includes(id)) }),
    update({ disliked = false, favouriteStage110: stage = 0, id }) {
      const known = find(id);
      if (!known) throw new Error("Unknown title");
      const changes = { disliked, favourite: stage > 0, topFavourite110: stage === 2 };
      const record = { ...known, ...changes };
      library.titles = library.titles.map((title) => (title === known ? record : title));
      return { record };
    },
    playlist({ id = "new", name = "", operation, recordIds = [], albumMode }) {
      const others = library.playlists.filter((playlist) => playlist.id !== id);
      if (operation === "delete") library.playlists = others;
      if (operation === "save") {
        library.playlists = [...others, { id, name, recordIds, albumMode } as MusicPlaylist1500];
      }
      return { playlists: library.playlists };
    },
  });

  const { clock, pass, player } = createTestPlayer();
  const page = createMusicPage({
    player,
    language: () => language,
    collection: () => [],
  });
  page.state.set({ visible: true, status: testStatus() });
  return {
    host,
    library,
    page,
    player,
    pass,
    settle: clock.settle,
    stop() {
      player.dispose();
      host.remove();
      localStorage.clear();
    },
  };
}

export type TestPage = ReturnType<typeof startTestPage>;
