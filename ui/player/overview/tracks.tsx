/** The files of a folder, or those without an album, page by page. */
import { createContext, useContext } from "react";
import type {
  MediaOverviewLocation1500,
  MediaOverviewTrack1500,
  MediaOverviewTracks,
} from "../../../shared/music";
import { bitrateLabel } from "../screens/labels";
import { Pager } from "../screens/pager";

/**
 * The page count below is worked out with this number, so whoever asks for the tracks must use the
 * same limit: 120 tracks make three pages, the last with 20.
 */
export const TRACKS_PER_PAGE = 50;
/**
 * The comparison is strict: 127,999 is warned about, 128,000 is not.
 */
const LOW_BITRATE = 128_000;

type Text = (key: string, values?: Readonly<Record<string, unknown>>) => string;

/** What all parts of the page need: its texts, and which overview the library is asked about. */
export const OverviewContext = createContext<{ text: Text; revision: number | undefined }>({
  // Without a provider the keys themselves are shown and no revision is sent.
  text: (key) => key,
  revision: undefined,
});

export const useOverviewText = (): Text => useContext(OverviewContext).text;

/**
 * Gives the key of a text, not the text. Any role besides the two named ones gets the general key.
 */
export function sourceLabel(role: string): string {
  return role === "primary" ? "primarySource" : role === "fallback" ? "fallbackSource" : "fileLocations";
}

interface TracksAnswerProps {
  answer?: MediaOverviewTracks;
  errorKey?: string;
  isLoading: boolean;
  /** Field numbers of the lines that tell of loading and of a failure. */
  ids: readonly [loading: number, failure: number];
  page: number;
  onPage(page: number): void;
}

/**
 * Draws one of three states, tested in this order: loading, failure, list. The page is held by the
 * caller, which asks anew when onPage changes it.
 */
export function TracksAnswer({ answer, errorKey, ids, isLoading, onPage, page }: TracksAnswerProps) {
  const text = useOverviewText();
  if (isLoading) {
    return (
      <p role="status" data-field-id1988={ids[0]}>
        <span className="spinner" aria-hidden /> {text("loading")}
      </p>
    );
  }
  // No answer without an error key counts as a failure too, with a general text.
  if (errorKey || !answer) {
    return (
      <p className="notice danger" role="alert" data-field-id1988={ids[1]}>
        {text(errorKey ?? "requestError")}
      </p>
    );
  }
  // The total covers all pages, while tracks holds just the page asked for.
  const { total, tracks } = answer;
  // Tracks without a location id get their place in the list added to the key, so that equal ids
  // don't collide.
  return (
    <>
      <ul className="overview-tracks">
        {tracks.map((track, index) => (
          <OverviewTrack1500 key={track.locationId ?? `${track.id}-${index}`} track={track} />
        ))}
      </ul>
      {total > TRACKS_PER_PAGE && (
        <div className="overview-pager">
          <Pager
            page={page}
            pages={Math.ceil(total / TRACKS_PER_PAGE)}
            onPage={onPage}
            t={text}
            ids={[3417, 3418]}
          />
        </div>
      )}
    </>
  );
}

function OverviewTrack1500({ track }: { track: MediaOverviewTrack1500 }) {
  const text = useOverviewText();
  const { artist, bitrate, format, locations, title } = track;
  const isMp3 = format === "mp3";
  // An empty artist and the bitrate of anything but MP3 drop out, so no separator is left standing
  // alone.
  const facts = [artist, format.toUpperCase(), isMp3 && bitrateFact(bitrate, text)].filter(Boolean);
  // A bitrate of null or 0 gives no warning.
  return (
    <li>
      <p>
        <strong>{title || text("untitled")}</strong> <span className="quiet">{facts.join(" · ")}</span>
      </p>
      {isMp3 && bitrate !== null && bitrate > 0 && bitrate < LOW_BITRATE && (
        <p className="overview-warning">{text("overviewBelowMinimum", { count: 1 })}</p>
      )}
      {locations.map((location) => (
        <TrackLocation key={`${location.rootId}|${location.relativePath}`} location={location} />
      ))}
    </li>
  );
}

/**
 * The keys are strings because the boolean is turned into one for the lookup. Anything but a
 * boolean counts as not checked yet.
 */
const reach = { true: "overviewSourceChecked", false: "overviewSourceOffline" } as const;

function TrackLocation({ location }: { location: MediaOverviewLocation1500 }) {
  const text = useOverviewText();
  const { available, bitrate, format, relativePath, role, rootId } = location;
  const facts = [
    text(sourceLabel(role)),
    text(typeof available === "boolean" ? reach[`${available}`] : "overviewSourceUnchecked"),
    ...(format === "mp3" ? [bitrateFact(bitrate, text)] : []),
  ];
  return (
    <p className="quiet" data-field-key1988={`${rootId}|${relativePath}`}>
      <span className="path">{relativePath}</span> <span>{facts.join(" · ")}</span>
    </p>
  );
}

/**
 * The label takes a lowest and a highest rate; a single file gives its own for both.
 */
function bitrateFact(bitrate: number | null, text: Text): string {
  return bitrateLabel(bitrate, bitrate) ?? text("overviewBitrateUnknown");
}
