/*
 * Draws the tracks of a cassette as a list, with their number in the heading. Each entry has its
 * title, two quiet texts that peopleAndYear and counters put together, and then whatever notes and
 * covers the track has. Both helpers are plain functions and not components, so they are handed
 * the translating function instead of asking useRoot for it.
 */
import type { MediaRecord, MediaTrack } from "../../../records/record";
import { withColon } from "../../../texts/with-colon";
import { useRoot } from "../../shell/root/context";
import { CoverImage } from "../../shell/root/cover-image";
import { KindSign } from "../kind-sign";
import { TrackTitle } from "./track-list";
import { BackCover } from "./unfolding";

interface CassetteContentsProps {
  record: MediaRecord;
  /** Those that somebody looks for. */
  sought: ReadonlySet<MediaTrack>;
}

/** The films and clips on a video cassette. */
export function CassetteContents({ record: { kind, tracks }, sought }: CassetteContentsProps) {
  const { translateText } = useRoot();
  return (
    <section>
      <h3>
        {translateText("Kassetteninhalt")} ({tracks.length})
      </h3>
      <ol className="track-list">
        {tracks.map((track, index) => (
          <li key={track.id || index} data-field-key1988={track.id || index}>
            <span className="number">{track.position || index + 1}.</span>
            <span>
              <TrackTitle track={track} sought={sought} />
              <span className="quiet">{peopleAndYear(track, translateText)}</span>
              <span className="quiet">{counters(track, translateText)}</span>
              {track.notes && <p className="quiet written">{track.notes}</p>}
              <BackCover number={3252} kind={kind} address={track.cover_back} />
            </span>
            {track.cover && (
              <CoverImage
                cover={track.cover}
                alt={`${translateText("Cover")} ${track.title}`}
                loading="lazy"
                instead={<KindSign kind={kind} />}
              />
            )}
          </li>
        ))}
      </ol>
    </section>
  );
}

/**
 * A film names its lead actor, with a dash if the name is missing or only spaces, and any other
 * track its artist or nothing. A film of 1961 without an actor gives "Hauptdarsteller: — · 1961".
 */
function peopleAndYear(track: MediaTrack, tr: (german: string) => string): string {
  const isFilm = track.video_kind === "film";
  const people = isFilm
    ? `${withColon(tr("Hauptdarsteller"))} ${track.lead_actor?.trim() || "—"}`
    : track.artist;
  return `${people ?? ""}${track.year ? ` · ${track.year}` : ""}`;
}

/**
 * The end reading brings its separator along even without a start, because the text follows
 * directly on the people and the year: "— · 1961" and then " · Endzählerstand: 2210". The readings
 * are texts, so "0000" counts as given.
 */
function counters({ counter, counter_end: end }: MediaTrack, tr: (german: string) => string): string {
  const start = counter ? `${withColon(tr("Anfangszählerstand"))} ${counter}` : "";
  return `${start}${end ? ` · ${withColon(tr("Endzählerstand"))} ${end}` : ""}`;
}
