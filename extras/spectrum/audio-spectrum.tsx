/** What plays, in 18 bars. */
import { MonitorUp } from "lucide-react";
import { memo, useEffect, useRef, useSyncExternalStore } from "react";
import type { SpectrumFrame1605 } from "../../shared/spectrum";
import { spectrumTexts1605 } from "../../texts/music/spectrum";
import { workspaceTexts } from "../../texts/music/workspace";
import { keyedText } from "../../texts/read";
import { formatHoursMinutesSeconds } from "../../ui/shell/base/format-minutes";
import { useStore } from "../../ui/shell/base/store";
import { spectrumBands1605 } from "./bands";
import { getSpectrumFrame1605, subscribeSpectrumFrame1605 } from "./frames";
import { eqReactionStore3100 } from "./reaction";
import { useIsSeen } from "./use-is-seen";
import "./audio-spectrum.css";
import { withColon } from "../../texts/with-colon";

interface AudioSpectrumProps {
  lang: string;
  /** The large form, for the display window. */
  expanded?: boolean;
  /** Opens the display window, where more than the host has a say in it. */
  onOpen?(): void;
  /** Whether the display window may open now. */
  mayOpen?: boolean;
  caption?: string;
}

const frames = {
  get: getSpectrumFrame1605,
  subscribe: (listener: () => void) => subscribeSpectrumFrame1605(listener, "level"),
};
/** For figures out of view: the sound is analysed only for frames that somebody subscribed to. */
const restingFrames = { get: getSpectrumFrame1605, subscribe: () => () => {} };

export function AudioSpectrum1605({
  caption,
  expanded = false,
  lang,
  mayOpen = true,
  onOpen,
}: AudioSpectrumProps) {
  const figure = useRef<HTMLElement>(null);
  const isSeen = useIsSeen(figure);
  const source = isSeen ? frames : restingFrames;
  const status = useStore(source, (frame) => frame.status);
  const text = (key: string) => keyedText(spectrumTexts1605, lang, key);

  useEffect(() => {
    // In the bar it moves beside whatever one reads, and nothing else stops it.
    const rests = !expanded && matchMedia("(prefers-reduced-motion: reduce)").matches;
    return isSeen && !rests && figure.current ? followFrames(figure.current) : undefined;
  }, [expanded, isSeen]);

  // The page may change under a resting pointer, and nobody wants to look at the figure then.
  return (
    <figure
      ref={figure}
      className="audio-spectrum"
      data-status={status}
      data-expanded={expanded || undefined}
      aria-label={text("title")}
      onMouseMove={({ currentTarget }) => currentTarget.toggleAttribute("data-visited", true)}
      onMouseLeave={({ currentTarget }) => currentTarget.removeAttribute("data-visited")}
    >
      <figcaption>
        {expanded ? (
          <NowPlaying caption={caption} source={source} />
        ) : (
          <>
            <strong>{text("title")}</strong>
            <span className="quiet">{text("bands")} · 20 Hz–20 kHz</span>
            <Status status={status} text={text} />
            <button
              type="button"
              className="flat"
              data-field-id1988={3178}
              disabled={!mayOpen}
              onClick={onOpen ?? (() => openDisplay(lang))}
            >
              <MonitorUp aria-hidden />
              {text("secondMonitor")}
            </button>
            {!mayOpen && <span className="quiet">{whatOpensIt(lang)}</span>}
          </>
        )}
        <Reaction label={text("reaction")} />
      </figcaption>
      <Bars hasCodes={expanded} />
    </figure>
  );
}

/** The way to the button that has to be pressed first. */
function whatOpensIt(lang: string): string {
  const [after = "", ...way] = ["opensAfter", "player", "view", "confirm"].map((key) =>
    keyedText(workspaceTexts, lang, key),
  );
  return `${withColon(after)} ${way.join(" › ")}`;
}

interface StatusProps {
  status: SpectrumFrame1605["status"];
  text(key: string): string;
}

function Status({ status, text }: StatusProps) {
  if (status !== "permission") {
    return <span className="state">{text(status === "unavailable" ? "missing" : status)}</span>;
  }
  return (
    <button
      type="button"
      data-field-id1988={3177}
      onClick={() => window.dispatchEvent(new Event("kf-spectrum1605-enable"))}
    >
      {text("permission")}
    </button>
  );
}

function openDisplay(lang: string): void {
  const open = window.KFNative?.openSpectrum1605;
  if (open) open();
  else window.open(`?spectrum1605=1&lang=${lang}`, "kf-spectrum1605", "width=1200,height=820");
}

function Reaction({ label }: { label: string }) {
  const value = useSyncExternalStore(eqReactionStore3100.subscribe, eqReactionStore3100.get);
  return (
    <label className="reaction" data-field-id1988="3982" title={label}>
      <span>{label}</span>
      <input
        type="range"
        autoComplete="off"
        aria-valuetext={`${value} %`}
        min={0}
        max={100}
        step={5}
        value={value}
        onChange={({ target }) => eqReactionStore3100.save(target.valueAsNumber)}
      />
    </label>
  );
}

/** The build's name, which the page is delivered with as its title. */
const BUILD = document.title;

function NowPlaying({ caption, source }: { caption: string | undefined; source: typeof frames }) {
  const title = useStore(source, ({ playback }) =>
    playback?.title ? [playback.artist, playback.title].filter(Boolean).join(" · ") : "—",
  );
  const time = useStore(source, ({ playback }) => timeLine(playback));
  const isPlaying = useStore(source, ({ playback }) => playback?.playing === true);
  const isRadio = useStore(source, ({ playback }) => playback?.radio === true);
  return (
    <div className="now-playing" data-playing={isPlaying} data-radio={isRadio}>
      {caption && (
        <p className="quiet">
          {caption} <span>{BUILD}</span>
        </p>
      )}
      <strong title={title}>{title}</strong>
      <span className="number">{time}</span>
    </div>
  );
}

function timeLine(playback: SpectrumFrame1605["playback"]): string {
  if (!playback) return "— / —";
  const { duration, elapsed, radio } = playback;
  const end = radio ? "LIVE" : duration > 0 ? formatHoursMinutesSeconds(duration) : "—";
  return `${formatHoursMinutesSeconds(elapsed)} / ${end}`;
}

/** Lower bars are small. */
const SMALL_HEIGHT = 40;

/** Those that the eye looks for. */
const keyBands: readonly number[] = [20, 50, 125, 315, 800, 2000, 5000, 12500, 20000];

/** Never drawn again: what moves in them is set from outside. */
const Bars = memo(function Bars({ hasCodes }: { hasCodes: boolean }) {
  return (
    <div className="bars">
      {spectrumBands1605.map((hertz, index) => {
        const isHigh = hertz >= 1000;
        return (
          <div
            key={hertz}
            className="band"
            data-key={keyBands.includes(hertz) || undefined}
            title={isHigh ? `${hertz / 1000} kHz` : `${hertz} Hz`}
          >
            <div className="rail" />
            <span>{isHigh ? `${hertz / 1000}k` : hertz}</span>
            {hasCodes && <small data-row={index % 3}>{`5.3.${101 + index}`}</small>}
          </div>
        );
      })}
    </div>
  );
});

/**
 * Moves the bars of a figure with each frame, until the returned function is called. A bar and its mark are pictures
 * behind their rail: moved elements would cost the browser three times as much.
 */
function followFrames(figure: HTMLElement): () => void {
  const rails = Array.from(figure.querySelectorAll<HTMLElement>(".rail"), ({ style }) => ({
    style,
    shown: "",
  }));
  const [first] = figure.querySelectorAll(".rail");
  /** Heights that the screen can show; others are no change. */
  let steps = 1000;
  const percentOf = (value = 0) => ((100 * Math.round(value * steps)) / steps).toFixed(1);

  function draw(): void {
    const { bands, peaks, status } = getSpectrumFrame1605();
    for (const [index, rail] of rails.entries()) {
      const [level, peak] = [percentOf(bands[index]), percentOf(peaks?.[index])];
      const hasMark = status === "live" && Number(peak) > 0;
      const shown = `${level} ${hasMark && peak}`;
      if (shown === rail.shown) continue;
      rail.shown = shown;
      rail.style.backgroundSize = `100% ${hasMark ? 2 : 0}px, 100% ${level}%`;
      rail.style.backgroundPosition = `0 ${100 - Number(peak)}%, 0 100%`;
    }
  }
  let end = () => {};
  const sizes = new ResizeObserver(() => {
    const height = first?.clientHeight ?? 0;
    steps = Math.min(1000, height * devicePixelRatio) || 1000;
    end();
    end = subscribeSpectrumFrame1605(draw, height < SMALL_HEIGHT ? "small" : "large");
    draw();
  });
  if (first) sizes.observe(first);
  return () => {
    end();
    sizes.disconnect();
  };
}
