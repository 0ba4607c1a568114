/** Moves within the title and the queue. */
import { Blend, FastForward, Pause, Play, Rewind, SkipBack, SkipForward, Square } from "lucide-react";
import { type CSSProperties, useState } from "react";
import { radioStore1980 } from "../../../extras/radio/radio-store";
import { LONGEST_CROSSFADE } from "../engine/transitions";
import { formatDuration1500 } from "../list-values";
import { savePlayerSettings } from "../page/player-settings";
import { useCurrentRecord, useLabels, useMusicPage, usePageState, usePlayerState } from "../screens/context";
import { useRadioOwns } from "./radio-choice";

const SKIP_SECONDS = 10;
const LONG_SECONDS = 120;
const crossfadeSeconds = Array.from({ length: LONGEST_CROSSFADE }, (_, index) => index + 1);

export function SeekRow() {
  const { player } = useMusicPage();
  const { text } = useLabels();
  const record = useCurrentRecord();
  // Drawing costs more than playing, and a long title moves its slider by less than a step of the screen.
  usePlayerState(({ currentTime, duration }) =>
    duration < LONG_SECONDS ? currentTime : Math.floor(currentTime),
  );
  const { currentTime } = player.getState();
  const hasTitle = usePlayerState((state) => state.recordId !== null);
  const duration = usePlayerState((state) => state.duration) || record?.durationSec || 0;
  // What went by and what is left make up the whole, as they are shown.
  const left = Math.max(0, Math.floor(duration) - Math.floor(currentTime));
  const two = (value: number) => String(value).padStart(2, "0");
  // A screen reader says each new value of what has the focus, so there it changes only with the user.
  const [held, setHeld] = useState<number>();
  return (
    <div className="seek-row" data-field-id1988={3614}>
      <span className="number played">{formatDuration1500(currentTime)}</span>
      <input
        type="range"
        data-field-id1988={3615}
        // Chromium would note each new position, with all fields of the page, for a restored tab.
        autoComplete="off"
        aria-label={text("seek")}
        aria-valuetext={`${formatDuration1500(held ?? currentTime)} / ${formatDuration1500(duration)}`}
        min={0}
        max={Math.max(1, duration)}
        step={0.1}
        value={Math.min(currentTime, Math.max(1, duration))}
        style={{ "--done": duration > 0 ? Math.min(1, currentTime / duration) : 0 } as CSSProperties}
        disabled={!hasTitle}
        onFocus={() => setHeld(currentTime)}
        onBlur={() => setHeld(undefined)}
        onChange={({ target }) => {
          setHeld(target.valueAsNumber);
          player.seek(target.valueAsNumber);
        }}
      />
      <span className="number">{formatDuration1500(duration)}</span>
      <span
        className="number left"
        data-help1602={text("remainingTime")}
        data-remaining={hasTitle && duration > 0 ? "" : undefined}
      >
        {hasTitle && duration > 0 ? `${two(Math.floor(left / 60))}:${two(left % 60)}` : "—"}
      </span>
    </div>
  );
}

export function Transport() {
  const page = useMusicPage();
  const { player } = page;
  const { help, player: playerText, text } = useLabels();
  const hasQueue = usePlayerState((state) => state.queue.length > 0);
  const hasNext = usePlayerState((state) => state.index + 1 < state.queue.length);
  const hasTitle = usePlayerState((state) => state.recordId !== null);
  const isActive = usePlayerState((state) => state.playing || state.loading);
  const isLoading = usePlayerState((state) => state.loading);
  const hasSelection = usePageState((state) => state.selection.size > 0);
  const hasRadio = useRadioOwns();
  // Whoever goes through the queue with the keyboard still has the focus at its last title.
  const [isAtNext, setAtNext] = useState(false);

  const follow = () => page.state.set({ following: true });
  function play(): void {
    if (hasRadio) void radioStore1980.back();
    else if (hasQueue) void player.play();
    else void page.playMusicIds1500([...page.state.get().selection]);
  }
  function skip(seconds: number): void {
    const { currentTime, duration } = player.getState();
    const target = Math.max(0, currentTime + seconds);
    player.seek(duration > 0 ? Math.min(duration, target) : target);
  }

  return (
    <div className="transport">
      <button
        type="button"
        className="icon"
        data-field-id1988={3605}
        aria-label={text("previous")}
        data-help1602={text("previous")}
        disabled={!hasQueue}
        onClick={() => {
          follow();
          void player.previous();
        }}
      >
        <SkipBack aria-hidden />
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988={3606}
        aria-label={playerText("rewind")}
        data-help1602={playerText("rewind")}
        disabled={!hasTitle}
        onClick={() => skip(-SKIP_SECONDS)}
      >
        <Rewind aria-hidden />
      </button>
      {isActive ? (
        <button
          type="button"
          className="primary icon play-pause"
          data-field-id1988={3608}
          aria-busy={isLoading}
          aria-label={text("pause")}
          data-help1602={help("pause")}
          onClick={() => player.pause()}
        >
          <Pause aria-hidden fill="currentColor" />
        </button>
      ) : (
        <button
          type="button"
          className="primary icon play-pause"
          data-field-id1988={3607}
          data-field-code="5.1.3607"
          aria-label="Play"
          data-help1602="Play"
          disabled={!hasRadio && !hasQueue && !hasSelection}
          onClick={play}
        >
          <Play aria-hidden fill="currentColor" />
        </button>
      )}
      <button
        type="button"
        className="icon"
        data-field-id1988={3610}
        aria-label={playerText("forward")}
        data-help1602={playerText("forward")}
        disabled={!hasTitle}
        onClick={() => skip(SKIP_SECONDS)}
      >
        <FastForward aria-hidden />
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988={3611}
        aria-label={text("next")}
        data-help1602={text("next")}
        disabled={!hasNext && !isAtNext}
        aria-disabled={!hasNext}
        onFocus={() => setAtNext(true)}
        onBlur={() => setAtNext(false)}
        onClick={() => {
          if (!hasNext) return;
          follow();
          void player.next();
        }}
      >
        <SkipForward aria-hidden />
      </button>
      <button
        type="button"
        className="icon stop"
        data-field-id1988={3609}
        aria-label="Stop"
        data-help1602={help("stop")}
        disabled={!hasRadio && !hasTitle}
        onClick={() => {
          radioStore1980.stop();
          player.stop();
        }}
      >
        <Square aria-hidden fill="currentColor" />
      </button>
    </div>
  );
}

export function Crossfade() {
  const page = useMusicPage();
  const { player } = page;
  const { fade, text } = useLabels();
  const crossfade = usePlayerState((state) => state.crossfade);
  const isFading = usePlayerState((state) => state.crossfading === true);
  const mayFade = usePlayerState(
    ({ index, loading, playing, queue }) => playing && !loading && index + 1 < queue.length,
  );
  return (
    <div className="crossfade">
      <button
        type="button"
        className="flat"
        data-field-id1988={3612}
        aria-label={fade(isFading ? "fading" : "fadeNow")}
        aria-busy={isFading}
        data-help1602={fade("fadeHelp")}
        disabled={!mayFade || isFading}
        onClick={() => {
          page.state.set({ following: true });
          void player.fadeNext();
        }}
      >
        <Blend aria-hidden />
        {isFading && fade("fading")}
      </button>
      <label className="field" data-field-id1988={3618}>
        {text("crossfade")}
        <select
          data-field-id1988={3619}
          value={crossfade}
          onChange={({ target }) => {
            player.setCrossfade(Number(target.value));
            savePlayerSettings(player);
          }}
        >
          <option value={0}>{text("off")}</option>
          {crossfadeSeconds.map((count) => (
            <option key={count} value={count}>
              {text("seconds", { count })}
            </option>
          ))}
        </select>
      </label>
    </div>
  );
}
