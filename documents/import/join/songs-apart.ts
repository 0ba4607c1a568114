import type { ImportCandidate } from "../candidate";

/** How the songs of an album become one medium that stand in lines of their own. */
const APART =
  "Jede Zeile wird ein eigener Eintrag, auch bei Liedern eines Albums. Wähle oben unter „Weitere Angaben“ bei „Kennung“ die Spalte mit dem Albumtitel, dann kommen sie zusammen.";
const APART_IN_OWN_TABLE =
  "Jede Zeile ohne „Kennung“ wird ein eigener Eintrag, auch bei Liedern eines Albums. Schreibe in alle seine Zeilen dieselbe Kennung, zum Beispiel „neu 1“, und wähle die Datei noch einmal.";

/** What a person should know of songs that don't find together. */
export function adviceForSongs(candidates: readonly ImportCandidate[]): string[] {
  const albums = new Set<string>();
  const isApart = ({ tracks, album, identifiersComplete }: ImportCandidate) => {
    if (!tracks || !album.title || album.id || identifiersComplete) return false;
    const name = `${album.artist}\0${album.title}`;
    return albums.has(name) || !albums.add(name);
  };
  const apart = candidates.find(isApart);
  if (!apart) return [];
  return [apart.isForeign ? APART : APART_IN_OWN_TABLE];
}
