import { Check, ImageDown, ImageOff, Plus, Scale } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { MediaRecord } from "../../records/record";
import { artistNames, type DiscogsRelease, flattenTracklist } from "../../records/release";
import { loadableAddress } from "../../ui/shell/base/address";
import {
  collectionAlbumId,
  type DiscogsCollectionRef,
  type LocalCovers,
  safeDiscogsImage,
} from "../../ui/shell/base/discogs-requests";
import type { PageText } from "./online-panel";
import { discogsFormatSummary } from "./result-rows";
import { TargetChoice } from "./target-choice";

export interface Preview {
  release: DiscogsRelease;
  /** Where the release stands in the user's collection on Discogs. */
  reference: DiscogsCollectionRef | undefined;
  /** The medium that it shall be compared with. */
  target: MediaRecord | undefined;
}

/** The medium that the release most likely belongs to, if there is only one. */
export function findTarget(
  owned: readonly MediaRecord[],
  release: DiscogsRelease,
  reference: DiscogsCollectionRef | undefined,
): MediaRecord | undefined {
  const id = reference && collectionAlbumId(reference);
  const own = id && owned.find((item) => item.id === id);
  if (own) return own;
  const copies = copiesOf(owned, release);
  return copies.length === 1 ? copies[0] : undefined;
}

function copiesOf(owned: readonly MediaRecord[], { id }: DiscogsRelease): MediaRecord[] {
  return owned.filter(({ discogs_id }) => discogs_id === id);
}

interface ReleasePreviewProps {
  text: PageText;
  preview: Preview;
  /** All media but the samples. */
  owned: readonly MediaRecord[];
  covers: LocalCovers;
  disabled: boolean;
  onTarget(target: MediaRecord | undefined): void;
  onKeepCover(address: string): void;
  onUse(target: MediaRecord | undefined): void;
}

/** What a release is, before anything is done with it. */
export function ReleasePreview(props: ReleasePreviewProps) {
  const { text, preview, owned, covers, disabled, onTarget, onKeepCover, onUse } = props;
  const { release, target } = preview;
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    heading.current?.focus({ preventScroll: true });
    // Beside its list it is in view; below a long one it must come there.
    const isBelow = matchMedia("(max-width: 899px)").matches;
    heading.current?.scrollIntoView({ block: isBelow ? "start" : "nearest" });
  }, []);
  const { images = [], title, artists, year, formats } = release;
  const cover = safeDiscogsImage((images.find(({ type }) => type === "primary") ?? images[0])?.uri);
  const localCover = covers[cover];
  const tracks = flattenTracklist(release);
  return (
    <section className="discogs-preview">
      <h3 ref={heading} tabIndex={-1}>
        {text("preview")} · #{release.id}
      </h3>
      <div className="discogs-release">
        <Cover key={localCover} text={text} address={localCover ? loadableAddress(localCover) : cover} />
        <div>
          <h2>{title || `#${release.id}`}</h2>
          <dl className="facts">
            <dt>{text("artists")}</dt>
            <dd>{artistNames(artists)}</dd>
            <dt>{text("year")}</dt>
            <dd>{Number(year) ? year : "—"}</dd>
            <dt>{text("format")}</dt>
            <dd>{discogsFormatSummary(formats)}</dd>
          </dl>
          {cover && (
            <button
              type="button"
              className="flat"
              data-field-id1988="3972"
              disabled={disabled || Boolean(localCover)}
              onClick={() => onKeepCover(cover)}
            >
              {localCover ? <Check aria-hidden /> : <ImageDown aria-hidden />}
              {text(localCover ? "cachedCover" : "cacheSelected")}
            </button>
          )}
        </div>
      </div>
      <details open>
        <summary data-field-id1988="3973">
          {text("tracks")} ({tracks.length})
        </summary>
        <ol className="discogs-tracks">
          {tracks.map((track, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: tracks have no other key that is there and distinct
            <li key={index}>
              <span>
                {track.position} {track.title}
                {track.artist && <span className="quiet"> · {track.artist}</span>}
              </span>
              <span className="number quiet">{track.duration}</span>
            </li>
          ))}
        </ol>
      </details>
      <p className="quiet">{text("previewNote")}</p>
      {copiesOf(owned, release).length > 1 && <p className="notice warning">{text("duplicateHint")}</p>}
      <div className="discogs-use">
        <TargetChoice
          text={text}
          release={release}
          owned={owned}
          target={target}
          disabled={disabled}
          onChange={onTarget}
        />
        <div className="row">
          <button
            type="button"
            data-field-id1988="3974"
            className={target ? "primary" : undefined}
            disabled={disabled || !target}
            onClick={() => onUse(target)}
          >
            <Scale aria-hidden />
            {text("useExisting")}
          </button>
          <button
            type="button"
            data-field-id1988="3975"
            className={target ? undefined : "primary"}
            disabled={disabled}
            onClick={() => onUse(undefined)}
          >
            <Plus aria-hidden />
            {text("createNew")}
          </button>
        </div>
      </div>
      <p className="quiet">{text("locationHint")}</p>
    </section>
  );
}

function Cover({ text, address }: { text: PageText; address: string }) {
  const [isMissing, setMissing] = useState(address === "");
  if (isMissing) {
    return (
      <p className="quiet no-cover">
        <ImageOff aria-hidden />
        {text("noCover")}
      </p>
    );
  }
  return (
    <img
      src={address}
      alt={text("cover")}
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setMissing(true)}
    />
  );
}
