/**
 * Tables show a medium's artist where a song has none of its own. Who gives the medium another one doesn't mean that its
 * songs keep the old one.
 */
import { isCompilation } from "../../../records/display";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { DIFFERS, type ImportCandidate } from "../candidate";
import { isOfToday } from "./passed-over";

/** The songs of the file. `target`: the medium, if the collection has it. */
export function withoutFormerArtist(
  { tracks = [], ...candidate }: ImportCandidate,
  target: MediaRecord | undefined,
  differences: string[],
): readonly MediaTrack[] {
  const { album, others = [], origins = [] } = candidate;
  if (origins.length === 0) return tracks;
  const isShown = origins.some((origin) => origin?.shownArtist);
  const shown = tracks.map(({ artist }, index) => (origins[index] ? origins[index].shownArtist : artist));
  const former = new Set([album, ...others].flatMap(({ artist }) => artist ?? []));
  if (isShown && (!target || !isOfToday(target, candidate))) {
    // Nobody writes the same artist beside each song.
    const [common, ...more] = new Set(shown.filter((artist, index) => artist || !tracks[index]?.artist));
    const isOne =
      shown.length > 1 && more.length === 0 && !isCompilation({ kind: "CD", artist: "", ...album });
    if (common && isOne && !former.has(common)) {
      former.add(common);
      differences.push(`${DIFFERS}trackArtist`);
    }
  }
  return tracks.map((track, index) => {
    if (!former.has(shown[index] ?? "")) return track;
    const { artist, ...others } = track;
    return others;
  });
}
