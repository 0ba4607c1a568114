import type { ImportCandidate } from "../candidate";

/** How the songs of an album become one medium that stand in lines of their own. */
const APART =
  "Jede Zeile wird ein eigener Eintrag, auch bei Liedern eines Albums. Wähle oben unter „Weitere Angaben“ bei „Kennung“ die Spalte mit dem Albumtitel, dann kommen sie zusammen.";
const APART_IN_OWN_TABLE =
  "Jede Zeile ohne „Kennung“ wird ein eigener Eintrag, auch bei Liedern eines Albums. Schreibe in alle seine Zeilen dieselbe Kennung, zum Beispiel „neu 1“, und wähle die Datei noch einmal.";

/** On a sampler each song has an artist of its own, but two albums may well be called "Greatest Hits". */
const SONGS_OF_SAMPLER = 3;

/** What a person should know of songs that don't find together. */
export function adviceForSongs(candidates: readonly ImportCandidate[]): string[] {
  const songs = candidates.filter(
    ({ tracks, album, isForeign, identifiersComplete }) =>
      tracks &&
      album.title &&
      !identifiersComplete &&
      // Other people's lists may number their songs.
      (!album.id || (isForeign && tracks.length === 1)),
  );
  const areOfAlbum = (same: readonly ImportCandidate[]) =>
    same.length >= SONGS_OF_SAMPLER || new Set(same.map(({ album }) => album.artist)).size < same.length;
  const apart = [...Map.groupBy(songs, ({ album }) => album.title).values()].find(areOfAlbum);
  if (!apart) return [];
  return [apart[0]?.isForeign ? APART : APART_IN_OWN_TABLE];
}
