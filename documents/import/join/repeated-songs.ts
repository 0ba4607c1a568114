import type { MediaTrack } from "../../../records/record";
import type { Draft } from "./join-lines";

/** Who puts several exports together has each song of a medium as often. `songOf`: what the program wrote of it. */
export function leaveOutRepeated(
  medium: Draft,
  repeats: number,
  songOf: (track: MediaTrack) => string,
): void {
  const { tracks, origins } = medium;
  if (!tracks || repeats < 2) return;
  const kept = new Set<number>();
  for (const [song, lines] of Map.groupBy(tracks.keys(), (index) => songOf(tracks[index] as MediaTrack))) {
    const versions = Map.groupBy(lines, (index) => JSON.stringify(tracks[index]));
    for (const [text, same] of versions) {
      // Who edits a song in one of the exports means it. Who copies its line leaves it in all of them.
      const isFormer = text === song && versions.size > 1;
      const songs = same.length / repeats;
      for (const index of same.slice(0, isFormer ? Math.floor(songs) : Math.ceil(songs))) kept.add(index);
    }
  }
  medium.tracks = tracks.filter((_, index) => kept.has(index));
  if (origins) medium.origins = origins.filter((_, index) => kept.has(index));
}
