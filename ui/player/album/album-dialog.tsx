/** Plays a medium of the shelf from the music files, track by track in its own order. */
import { Check, Heart, Play, RefreshCw } from "lucide-react";
import { useState } from "react";
import { displayTitle, recordArtist, trackArtist } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import type { AlbumSlot1600, MusicRecord1500 } from "../../../shared/music";
import { foldText } from "../../../shared/text";
import { albumPlaybackTexts1600, tracklistSourceText1600 } from "../../../texts/music/album-playback";
import { keyedText } from "../../../texts/read";
import { useRoot } from "../../shell/root/context";
import { CoverImage } from "../../shell/root/cover-image";
import type { AppPageId } from "../../shell/root/navigation";
import { useMusicPage, usePageState } from "../screens/context";
import { MusicDialog1500 } from "../screens/music-dialog";
import { playableSlots, sameArtistAlbums } from "./album-requests";
import { type Album, useAlbum } from "./use-album";
import "./album.css";
import { withColon } from "../../../texts/with-colon";

type Parameters = Readonly<Record<string, unknown>>;

function useAlbumTexts() {
  const page = useMusicPage();
  return {
    text: page.text,
    album: (key: string, values?: Parameters) =>
      keyedText(albumPlaybackTexts1600, page.language(), key, values),
    tracklist: (key: string, values?: Parameters) => tracklistSourceText1600(page.language(), key, values),
  };
}

export function AlbumPlaybackDialog1600() {
  const album = usePageState((state) => state.dialogs.album);
  return album && <AlbumDialog record={album.medium} from={album.from} />;
}

function AlbumDialog({ from, record }: { from: AppPageId | undefined; record: MediaRecord }) {
  const root = useRoot();
  const page = useMusicPage();
  const { album: albumText, text } = useAlbumTexts();
  const isReady = usePageState((state) => state.status?.ready === true);
  const album = useAlbum(record, isReady, (records) => {
    for (const changed of records) page.replaceRecord(changed);
  });
  const { errorKey, isBusy, isIdle, resolution } = album;
  const playable = resolution ? playableSlots(resolution) : [];
  const offline = resolution?.slots.filter(
    ({ availability, status }) => status === "matched" && availability === "offline",
  ).length;
  const isWhole =
    resolution !== undefined && resolution.total > 0 && playable.length === resolution.slots.length;

  function start(): void {
    const records = playable.map((slot) => slot.record).filter((recording) => recording !== null);
    void page.playAlbum(
      playable.map(({ recordId = "" }) => recordId),
      records,
    );
  }

  /** Who plays nothing is back where the album was asked for. */
  function leave(): void {
    page.closeDialog("album");
    if (!from) return;
    root.navigateTo(from);
    if (root.state.get().page === from) root.state.set({ details: record });
  }

  return (
    <MusicDialog1500 title={albumText("albumPlayback")} t={text} wide closeField="3005" onClose={leave}>
      <div className="album-medium">
        {record.cover && <CoverImage cover={record.cover} alt="" referrerPolicy="no-referrer" />}
        <p>
          <strong>{displayTitle(record)}</strong>
          <br />
          {recordArtist(record)}
          <br />
          <small className="quiet">
            {root.translateText(kindLabel(record))} · {record.shelf || "—"} / {record.position || "—"}
          </small>
        </p>
      </div>
      {isBusy && (
        <p role="status" data-field-id1988={3006}>
          <span className="spinner" aria-hidden /> {albumText(resolution ? "saving" : "loading")}
        </p>
      )}
      {errorKey && (
        <p role="alert" className="notice danger" data-field-id1988={3007}>
          {text(errorKey) || albumText("error")}
        </p>
      )}
      {record.tracks.length === 0 && <TracklistSource album={album} record={record} />}
      {resolution && (
        <>
          <p role="status" data-field-id1988={3012}>
            <strong>{albumText("summary", { found: resolution.found, total: resolution.total })}</strong>
          </p>
          {offline ? (
            <p className="notice warning">{albumText("offlineSummary", { count: offline })}</p>
          ) : null}
          {resolution.slots.length > 0 && (
            <ol className="album-slots">
              {resolution.slots.map((slot) => (
                <Slot key={slot.slotKey} album={album} slot={slot} medium={record} />
              ))}
            </ol>
          )}
          {playable.length === 0 && !isBusy && <p className="notice warning">{albumText("noPlayable")}</p>}
        </>
      )}
      <p className="quiet">{albumText("order")}</p>
      <div className="dialog-actions">
        <button type="button" data-field-id1988={3016} disabled={!isIdle} onClick={album.refresh}>
          <RefreshCw aria-hidden size={18} />
          {albumText("refresh")}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988={3017}
          disabled={!isIdle || playable.length === 0}
          onClick={start}
        >
          <Play aria-hidden size={18} />
          {isWhole ? albumText("albumPlayback") : albumText("partial", { count: playable.length })}
        </button>
      </div>
    </MusicDialog1500>
  );
}

interface SlotProps {
  album: Album;
  slot: AlbumSlot1600;
  medium: MediaRecord;
}

function Slot({ album, slot, medium }: SlotProps) {
  const { album: albumText } = useAlbumTexts();
  const [isTurned, setTurned] = useState(false);
  const { artist, availability, candidates, index, position, reason, record, slotKey, status, title } = slot;
  const isMatched = status === "matched";
  const isConfirmed = reason === "confirmed";
  // Ten titles that are what they should be needn't say so ten times.
  const differences = record
    ? [
        isSaidOtherwise([record.title, record.artist], [title, artist]) &&
          `${withColon(albumText("selected"))} ${record.title} · ${record.artist}`,
        isSaidOtherwise([record.album], [displayTitle(medium)]) && recordingLine(record),
        availability !== "available" && albumText(availabilityKeys[availability]),
      ].filter((difference) => difference !== false)
    : [];
  // Whoever has to choose sees at once what there is.
  const isOpen = (status === "ambiguous") !== isTurned;
  return (
    <li data-field-key1988={slotKey} data-status={status}>
      <span className="number">{position || index + 1}</span>
      <div className="slot-track">
        <p>
          <strong>{title}</strong> <span className="quiet">{artist}</span>
        </p>
        {record && differences.length > 0 && (
          <p className="quiet">
            {differences.map((difference) => (
              <span key={difference}>{difference} </span>
            ))}
          </p>
        )}
      </div>
      <div className="slot-state">
        <span className="badge">
          {isMatched && <Check aria-hidden size={14} />}
          {albumText(isMatched && isConfirmed ? "confirmed" : status)}
        </span>
        {candidates.length > 0 && (
          <button
            type="button"
            className="flat"
            data-field-id1988={3013}
            aria-expanded={isOpen}
            onClick={() => setTurned(!isTurned)}
          >
            {albumText(isMatched ? "change" : "choose")} ({candidates.length})
          </button>
        )}
        {isConfirmed && (
          <button
            type="button"
            className="flat"
            data-field-id1988={3015}
            disabled={!album.isIdle}
            onClick={() => void album.clear(slotKey)}
          >
            {albumText("clear")}
          </button>
        )}
      </div>
      {record && <Favourite album={album} recording={record} />}
      {isOpen && candidates.length > 0 && <Candidates album={album} slot={slot} />}
    </li>
  );
}

function isSaidOtherwise(names: readonly string[], others: readonly string[]): boolean {
  return names.some((name, index) => foldText(name) !== foldText(others[index]));
}

const availabilityKeys = {
  offline: "sourceOffline",
  unchecked: "sourceUnchecked",
} as const;

function recordingLine({ album, bitrate, format }: MusicRecord1500): string {
  const rate = bitrate ? [`${Math.round(bitrate / 1000)} kbit/s`] : [];
  return [album, format.toUpperCase(), ...rate].filter(Boolean).join(" · ");
}

/** Minutes go on counting past the hour, as on a record's sleeve. */
function playingTime(seconds: number | null | undefined): string {
  const total = Math.round(seconds ?? 0);
  return total > 0 ? ` · ${Math.floor(total / 60)}:${String(total % 60).padStart(2, "0")}` : "";
}

function Candidates({ album, slot }: { album: Album; slot: AlbumSlot1600 }) {
  const { album: albumText } = useAlbumTexts();
  const isConfirmed = (recording: MusicRecord1500) =>
    slot.reason === "confirmed" && slot.recordId === recording.id;
  return (
    <div className="slot-candidates">
      <p className="quiet">{albumText("versionNotice")}</p>
      <ul>
        {slot.candidates.map((recording) => (
          <li key={recording.id} data-field-key1988={recording.id}>
            <div>
              <p>
                <strong>{recording.title}</strong> <span className="quiet">{recording.artist}</span>
              </p>
              <p className="quiet">
                {recordingLine(recording)}
                {playingTime(recording.durationSec)}
              </p>
              {recording.locations.slice(0, 2).map(({ id, relativePath }) => (
                <p key={id} className="quiet" data-field-key1988={id}>
                  {relativePath}
                </p>
              ))}
            </div>
            <Favourite album={album} recording={recording} />
            <button
              type="button"
              data-field-id1988={3014}
              disabled={!album.isIdle || isConfirmed(recording)}
              onClick={() => void album.confirm(slot.slotKey, recording.id)}
            >
              {isConfirmed(recording) && <Check aria-hidden size={16} />}
              {albumText(isConfirmed(recording) ? "confirmed" : "remember")}
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}

function Favourite({ album, recording }: { album: Album; recording: MusicRecord1500 }) {
  const { text } = useAlbumTexts();
  return (
    <button
      type="button"
      className="icon"
      data-field-id1988={3004}
      aria-pressed={recording.favourite}
      aria-label={`${text(recording.favourite ? "removeFavourite" : "addFavourite")} · ${recording.title}`}
      disabled={!album.isIdle}
      onClick={() => void album.toggleFavourite(recording)}
    >
      <Heart aria-hidden size={18} fill={recording.favourite ? "currentColor" : "none"} />
    </button>
  );
}

/** A medium without a track list may borrow that of another edition. */
function TracklistSource({ album, record }: { album: Album; record: MediaRecord }) {
  const page = useMusicPage();
  const { album: albumText, text, tracklist } = useAlbumTexts();
  const source = album.resolution?.source;
  const editions = sameArtistAlbums(record, page.collection(), page.language());
  return (
    <section className="stack album-source">
      {source ? (
        <>
          <p className="notice">
            {tracklist("tracklistSource", { title: source.title, artist: source.artist })}
          </p>
          <p className="quiet">{tracklist("sourceNote")}</p>
          <button
            type="button"
            data-field-id1988={3008}
            disabled={!album.isIdle}
            onClick={() => void album.returnTracklist()}
          >
            {tracklist("clearTracklist")}
          </button>
        </>
      ) : (
        <p className="notice warning">{albumText("noTracks")}</p>
      )}
      <details open={!source}>
        <summary data-field-id1988={3009}>{tracklist("chooseTracklist")}</summary>
        <p className="quiet">{tracklist("sourceHelp")}</p>
        {editions.length === 0 && <p>{tracklist("noTracklistSources")}</p>}
        {editions.map((edition) => (
          <article key={edition.id} className="album-edition" data-field-key1988={edition.id}>
            <p>
              <strong>{displayTitle(edition)}</strong>
              <br />
              {[recordArtist(edition), kindLabel(edition)].filter(Boolean).join(" · ")}
              <br />
              <small className="quiet">
                {tracklist("sourceTrackCount", { count: edition.tracks.length })} · {edition.shelf || "—"} /{" "}
                {edition.position || "—"}
              </small>
            </p>
            <details>
              <summary data-field-id1988={3010}>{text("tracks")}</summary>
              <ol>
                {edition.tracks
                  .filter(({ title }) => title.trim() !== "")
                  .map((track, index) => (
                    <li
                      // biome-ignore lint/suspicious/noArrayIndexKey: a track list may hold a title twice
                      key={index}
                      data-field-key1988={`${track.id || track.position}-${index + 1}`}
                    >
                      {track.position || index + 1} {track.title}{" "}
                      <span className="quiet">{trackArtist(edition, track)}</span>
                    </li>
                  ))}
              </ol>
            </details>
            <button
              type="button"
              data-field-id1988={3011}
              disabled={!album.isIdle}
              onClick={() => void album.borrowTracklist(edition)}
            >
              {tracklist("useTracklist")}
            </button>
          </article>
        ))}
      </details>
    </section>
  );
}
