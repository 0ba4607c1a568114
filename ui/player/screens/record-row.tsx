import { ListPlus, Play } from "lucide-react";
import { memo } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { languageOptions } from "../../texts/languages";
import { genreIds } from "../../texts/music/genres";
import { genreLabelsFor } from "../../texts/translate";
import { formatDuration1500 } from "../list-values";
import { useLabels, useMusicPage, usePageState, usePlayerState } from "./context";
import { ExclusionButton, FavouriteButton } from "./rating-buttons";
import { RecordMainArea3100 } from "./record-main-area";
import { SourceTitle1973 } from "./source-marks";
import { WishButton } from "./wishes";

/** The name of a language tag in the interface, or in the language itself. */
export function languageLabel(tag: string, text: (key: string) => string): string {
  if (tag === "unknown" || tag === "instrumental" || tag === "multilingual") return text(tag);
  return languageOptions.find(({ code }) => code === tag)?.label ?? tag;
}

/** A genre whose name the user changed keeps that name. */
export function genreLabel(genre: { id: string; name: string }, language: string): string {
  const isUnchanged = genreIds.get(genre.id) === genre.name;
  return (isUnchanged && genreLabelsFor(language).get(genre.id)) || genre.name;
}

export function bitrateText(bitrate: number | null | undefined, unknown: string): string {
  return bitrate ? `${Math.round(bitrate / 1000)} kbit/s` : unknown;
}

interface RecordRowProps {
  record: MusicRecord1500;
  /** The number that the row carries: its place among the results, or in the queue. */
  number: number;
  /** The row stands for the queue entry with its number instead of a search result. */
  isQueued: boolean;
}

export const RecordRow = memo(function RecordRow({ isQueued, number, record }: RecordRowProps) {
  const page = useMusicPage();
  const { help, list, player: playerText, text, window: windowText } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const isSelected = usePageState((state) => state.selection.has(record.id));
  const isBusy = usePageState((state) => state.busy);
  // Asked of the player: a place counted from what plays would draw all rows anew with each title.
  const isHere = usePlayerState(({ index }) => !isQueued || number === Math.max(0, index) + 1) && isPlayer;
  const isCurrent = usePlayerState((state) => state.recordId === record.id) && isHere;
  // Without the moment of loading, the mark would go and come whenever a title starts again.
  const isPlaying =
    usePlayerState(({ loading, playing, recordId }) => recordId === record.id && (playing || loading)) &&
    isHere;
  const title = record.title || text("untitled");

  function select(isOn: boolean): void {
    const selection = new Set(page.state.get().selection);
    if (isOn) selection.add(record.id);
    else selection.delete(record.id);
    page.state.set({ selection });
  }

  function play(): void {
    if (isQueued) void page.player.playIndex(number - 1);
    else void page.playMusicIds1500([record.id]);
  }

  return (
    <div
      className="music-row"
      data-selected={isSelected || undefined}
      data-current={isCurrent || undefined}
      data-playing={isPlaying || undefined}
    >
      <label className="row-choice" data-field-id1988={3589}>
        <span className="number" data-help1602={list("number")}>
          {number}
        </span>
        <input
          type="checkbox"
          data-field-id1988={3590}
          data-help1602={help("select")}
          aria-label={`${playerText("select")} · ${title}`}
          checked={isSelected}
          onChange={({ target }) => select(target.checked)}
        />
      </label>
      <RecordMainArea3100
        onTap={isPlayer ? undefined : () => page.openDialog({ details: record })}
        // A queued title may still be looked up.
        onHold={() => page.openDialog({ files: isQueued ? page.recordOf(record.id) : record })}
      >
        <span className="row-title">
          <SourceTitle1973 record={record} title={title} />
          <span>
            {record.artist || text("unknown")}
            {isPlaying && <span className="badge now-playing">{windowText("nowPlaying")}</span>}
          </span>
        </span>
        {!(isQueued && isPlayer) && <RecordFacts record={record} />}
      </RecordMainArea3100>
      <div className="row-actions">
        {isPlayer && (
          <>
            <button
              type="button"
              className="icon"
              data-field-id1988={3592}
              data-help1602={help(isQueued ? "sequence" : "single")}
              aria-label={`${text("play")} · ${title}`}
              disabled={isBusy && !isQueued}
              onClick={play}
            >
              <Play aria-hidden fill="currentColor" />
            </button>
            <button
              type="button"
              className="icon"
              data-field-id1988={3593}
              data-help1602={help("append")}
              aria-label={`${text("addQueue")} · ${title}`}
              disabled={isBusy}
              onClick={() => void page.appendMusicIds1500([record.id])}
            >
              <ListPlus aria-hidden />
            </button>
          </>
        )}
        <FavouriteButton record={record} />
        <ExclusionButton record={record} />
        {isPlayer && <WishButton record={record} />}
      </div>
    </div>
  );
});

function RecordFacts({ record }: { record: MusicRecord1500 }) {
  const { text } = useLabels();
  const { album, bitrate, durationSec, format, languages, year } = record;
  const spoken = languages.map((tag) => languageLabel(tag, text)).join(", ");
  return (
    <span className="row-facts quiet">
      <span className="row-album">
        {album || text("noAlbum")} · {year || "—"}
      </span>{" "}
      <span className="row-sound">
        {formatDuration1500(durationSec)} · {bitrateText(bitrate, text("unknown"))} · {format.toUpperCase()}
      </span>{" "}
      <span className="row-languages">{spoken || text("unknown")}</span>
    </span>
  );
}
