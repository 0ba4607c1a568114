import type { MediaRecord, MediaTrack } from "../../../records/record";
import { highlightedTracks } from "../../../records/search-filters";
import type { AppPreferences } from "../../../records/settings/preferences";
import { findMedia, searchFilters } from "../../shell/root/found-media";
import type { SearchCriteria } from "../../shell/root/search-criteria";

/** The tracks that the search on the collection page is about; none when it is about the whole medium. */
export function findSoughtTracks(
  record: MediaRecord,
  criteria: SearchCriteria,
  preferences: AppPreferences,
): ReadonlySet<MediaTrack> {
  const { filters } = findMedia([record], searchFilters(criteria, preferences));
  const tracks = highlightedTracks(record, filters);
  return new Set(tracks.length < record.tracks.length ? tracks : []);
}
