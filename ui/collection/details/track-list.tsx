import { trackArtist } from "../../../records/display";
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { withColon } from "../../../texts/with-colon";
import { useRoot } from "../../shell/root/context";

interface TrackListProps {
  record: MediaRecord;
  /** The record's own, unless others are to show. */
  tracks?: readonly MediaTrack[];
  /** Those that somebody looks for. */
  sought?: ReadonlySet<MediaTrack>;
}

export function TrackList({ record, tracks = record.tracks, sought }: TrackListProps) {
  const { translateText, texts } = useRoot();
  if (tracks.length === 0) {
    return <p className="quiet">{translateText("Noch keine Liedliste zugeordnet.")}</p>;
  }
  const showsCounters = texts.showsCounters(record);
  return (
    <ol className="track-list">
      {tracks.map((track, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: tracks have no other key that is there and distinct
        <li key={index} data-field-key1988={index}>
          <span className="number">{track.position || index + 1}</span>
          <span>
            <TrackTitle track={track} sought={sought} />
            <span className="quiet">
              {trackArtist(record, track) || translateText("Interpret unbekannt")}
              {track.group && ` · ${track.group}`}
            </span>
          </span>
          <span className="number">
            {track.duration}
            {track.side && (
              <span className="quiet">
                {translateText("Seite")} {track.side}
              </span>
            )}
            {showsCounters && track.counter && (
              <span className="quiet">
                {withColon(translateText("Anfangszählerstand"))} {track.counter}
              </span>
            )}
          </span>
        </li>
      ))}
    </ol>
  );
}

export function TrackTitle({ track, sought }: { track: MediaTrack; sought: TrackListProps["sought"] }) {
  return <strong>{sought?.has(track) ? <mark>{track.title}</mark> : track.title}</strong>;
}
