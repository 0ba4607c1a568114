import { isCompilation, recordArtist, trackArtist } from "../../../records/display";
import type { MediaTrack } from "../../../records/record";
import type { ListRow } from "../../../records/rows";
import { highlightedTracks, isSet, type SearchFilters } from "../../../records/search-filters";
import { usesTrackSort } from "../../../records/sort";
import { foldText } from "../../../shared/text";

export interface FoundSong {
  track: MediaTrack;
  /** How many more tracks of the medium were found. */
  others: number;
}

/** The song that was looked for rather than its medium: then it leads the row. */
export function findSong({ album, track }: ListRow, filters: SearchFilters): FoundSong | undefined {
  if (usesTrackSort(filters.sort)) return track ? { track, others: 0 } : undefined;
  const [first, ...others] = highlightedTracks(album, filters);
  if (!first) return undefined;
  const isGuest = () =>
    isCompilation(album) || foldText(recordArtist(album)) !== foldText(trackArtist(album, first));
  return isSet(filters.track) || isGuest() ? { track: first, others: others.length } : undefined;
}
