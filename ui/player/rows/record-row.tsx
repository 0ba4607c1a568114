import { ListPlus, Play } from "lucide-react";
import { type MouseEvent, memo, type PointerEvent, useRef } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { rangeFromLast } from "../list/list-numbers";
import { formatDuration1500 } from "../list-values";
import { useLabels, useMusicPage, usePageState, usePlayerState } from "../screens/context";
import { bitrateText, languageLabel } from "../screens/labels";
import { ExclusionButton, FavouriteButton } from "./rating-buttons";
import { RecordMainArea3100 } from "./record-main-area";
import { SourceTitle1973 } from "./source-marks";
import { WishButton } from "./wishes";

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
  const firstTap = useFirstTap();

  function select(isOn: boolean, isRange: boolean): void {
    const { records, selection: before } = page.state.get();
    const selection = new Set(before);
    const added = isRange ? rangeFromLast(records, before, record.id) : [record.id];
    if (isOn) for (const id of added) selection.add(id);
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
          onChange={({ nativeEvent, target }) =>
            select(target.checked, "shiftKey" in nativeEvent && nativeEvent.shiftKey === true)
          }
        />
      </label>
      {isPlayer && (
        <button
          type="button"
          className="icon row-play"
          data-field-id1988={3592}
          data-help1602={help(isQueued ? "sequence" : "single")}
          aria-label={`${text("play")} · ${title}`}
          disabled={isBusy && !isQueued}
          onClick={play}
        >
          <Play aria-hidden fill="currentColor" />
        </button>
      )}
      <RecordMainArea3100
        onTap={isPlayer ? undefined : () => page.openDialog({ details: record })}
        // A queued title may still be looked up.
        onHold={() => page.openDialog({ files: isQueued ? page.recordOf(record.id) : record })}
      >
        <span className="row-title">
          <SourceTitle1973 record={record} title={title} />
          {isPlaying && <span className="badge">{windowText("nowPlaying")}</span>}
        </span>
        <span className="row-artist" data-help1602={record.artist.length > 30 ? record.artist : undefined}>
          {record.artist || text("unknown")}
        </span>
        {!(isQueued && isPlayer) && <RecordFacts record={record} />}
      </RecordMainArea3100>
      <div className="row-actions" {...firstTap}>
        {isPlayer && (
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
        )}
        <FavouriteButton record={record} />
        <ExclusionButton record={record} />
        {isPlayer && <WishButton record={record} />}
      </div>
    </div>
  );
});

/** Fingers point at nothing: the tap that brings a row's buttons out doesn't press the one that lies below it. */
function useFirstTap() {
  const isUnseen = useRef(false);
  return {
    onPointerDownCapture({ pointerType, target }: PointerEvent) {
      const button = (target as Element).closest("button");
      isUnseen.current =
        pointerType === "touch" && button !== null && getComputedStyle(button).opacity === "0";
    },
    onClickCapture(event: MouseEvent) {
      if (isUnseen.current) event.stopPropagation();
      isUnseen.current = false;
    },
  };
}

/** Album and length stand in columns; where there is room for no more, the rest is told where the pointer rests. */
function RecordFacts({ record }: { record: MusicRecord1500 }) {
  const { text } = useLabels();
  const { album, bitrate, durationSec, format, languages, year } = record;
  const disc = `${album || text("noAlbum")} · ${year || "—"}`;
  const length = formatDuration1500(durationSec);
  const sound = `${bitrateText(bitrate, text("unknown"))} · ${format.toUpperCase()}`;
  const spoken = languages.map((tag) => languageLabel(tag, text)).join(", ") || text("unknown");
  const all = [disc, length, sound, spoken].join(" · ");
  return (
    <>
      <span className="row-album" data-help1602={all}>
        {disc}
      </span>
      <span className="row-sound" data-help1602={all}>
        {sound}
      </span>
      <span className="row-length number" data-help1602={all}>
        {length}
      </span>
    </>
  );
}
