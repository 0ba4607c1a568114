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
  const albums = new Set<string>();
  let former = "";
  let inRow = 0;
  const isApart = ({ tracks, album, isForeign, identifiersComplete }: ImportCandidate) => {
    if (!tracks || !album.title || identifiersComplete) return false;
    // Other people's lists may number their songs.
    if (album.id && !(isForeign && tracks.length === 1)) return false;
    inRow = album.title === former ? inRow + 1 : 1;
    former = album.title;
    const name = `${album.artist}\0${album.title}`;
    return inRow === SONGS_OF_SAMPLER || albums.has(name) || !albums.add(name);
  };
  const apart = candidates.find(isApart);
  if (!apart) return [];
  return [apart.isForeign ? APART : APART_IN_OWN_TABLE];
}
