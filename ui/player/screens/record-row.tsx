import { ListPlus, Play } from "lucide-react";
import type { MusicRecord1500 } from "../../../shared/music";
import { languageOptions } from "../../texts/languages";
import { genreLabelsFor } from "../../texts/translate";
import { formatDuration1500 } from "../list-values";
import { useLabels, useMusicPage, usePageState, usePlayerState } from "./context";
import { ExclusionButton, FavouriteButton } from "./rating-buttons";
import { SourceTitle1973 } from "./source-marks";

/** The name of a language tag in the interface, or in the language itself. */
export function languageLabel(tag: string, text: (key: string) => string): string {
  if (tag === "unknown" || tag === "instrumental" || tag === "multilingual") return text(tag);
  return languageOptions.find(({ code }) => code === tag)?.label ?? tag;
}

/** A genre whose name the user changed keeps that name. */
export function genreLabel(genre: { id: string; name: string }, language: string): string {
  const isUnchanged = genreLabelsFor("de").get(genre.id) === genre.name;
  return (isUnchanged && genreLabelsFor(language).get(genre.id)) || genre.name;
}

export function bitrateText(bitrate: number | null | undefined, unknown: string): string {
  return bitrate ? `${Math.round(bitrate / 1000)} kbit/s` : unknown;
}

interface RecordRowProps {
  record: MusicRecord1500;
  /** The row's place in what is shown. */
  index: number;
  /** The number that the row carries. */
  number: number;
  /** The row stands for the queue entry at its place instead of a search result. */
  isQueued: boolean;
}

export function RecordRow({ index, isQueued, number, record }: RecordRowProps) {
  const page = useMusicPage();
  const { help, list, player: playerText, text, window: windowText } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const isSelected = usePageState((state) => state.selection.has(record.id));
  const isBusy = usePageState((state) => state.busy);
  const isPlaying =
    usePlayerState((state) => state.playing && state.recordId === record.id) &&
    isPlayer &&
    (!isQueued || index === 0);
  const title = record.title || text("untitled");
  const unknown = text("unknown");

  function select(isOn: boolean): void {
    const selection = new Set(page.state.get().selection);
    if (isOn) selection.add(record.id);
    else selection.delete(record.id);
    page.state.set({ selection });
  }

  function play(): void {
    const { player } = page;
    if (isQueued) void player.playIndex(Math.max(0, player.getState().index) + index);
    else void page.playMusicIds1500([record.id]);
  }

  const main = (
    <>
      <SourceTitle1973 record={record} title={title} />
      <span>{record.artist || unknown}</span>
      {isPlaying && <span className="badge now-playing">{windowText("nowPlaying")}</span>}
      {!(isQueued && isPlayer) && (
        <small className="quiet">
          {record.album || text("noAlbum")} · {record.year || "—"} · {formatDuration1500(record.durationSec)}{" "}
          · {bitrateText(record.bitrate, unknown)} · {record.format.toUpperCase()}
        </small>
      )}
    </>
  );
  const playText = isQueued ? text("play") : playerText("single");
  return (
    <div className="music-row" data-playing={isPlaying || undefined}>
      <label className="row-choice" data-field-id1988={3589}>
        <span className="number" title={list("number")}>
          {number}
        </span>
        <input
          type="checkbox"
          data-field-id1988={3590}
          aria-label={`${playerText("select")} · ${title}`}
          title={help("select")}
          checked={isSelected}
          onChange={({ target }) => select(target.checked)}
        />
      </label>
      {isPlayer ? (
        <div className="row-main">{main}</div>
      ) : (
        <button
          type="button"
          className="bare row-main"
          data-field-id1988={3591}
          onClick={() => page.openDialog({ details: record.id })}
        >
          {main}
        </button>
      )}
      <div className="row-actions">
        {isPlayer && (
          <>
            <button
              type="button"
              className="icon play"
              data-field-id1988={3592}
              aria-label={`${text("play")} · ${title}`}
              title={help(isQueued ? "sequence" : "single") || playText}
              disabled={isBusy && !isQueued}
              onClick={play}
            >
              <Play aria-hidden size={18} fill="currentColor" />
            </button>
            <button
              type="button"
              className="icon"
              data-field-id1988={3593}
              aria-label={`${text("addQueue")} · ${title}`}
              title={help("append")}
              disabled={isBusy}
              onClick={() => void page.appendMusicIds1500([record.id])}
            >
              <ListPlus aria-hidden size={18} />
            </button>
          </>
        )}
        <FavouriteButton record={record} />
        <ExclusionButton record={record} />
      </div>
    </div>
  );
}
