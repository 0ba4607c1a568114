import { Volume1, Volume2, VolumeX } from "lucide-react";
import { type CSSProperties, useLayoutEffect, useRef } from "react";
import { radioStore1980 } from "../../../extras/radio/radio-store";
import { spectrumTexts1605 } from "../../../texts/music/spectrum";
import { keyedText } from "../../../texts/read";
import { withColon } from "../../../texts/with-colon";
import { savePlayerSettings } from "../page/player-settings";
import { useLabels, useMusicPage, usePageState, usePlayerState } from "../screens/context";
import { OutputMeter2000 } from "./output-meter";
import { useRadio } from "./radio-choice";

/** A share from 0 to 1 as it is shown: in half percents, and green, orange or red. */
export function levelMeterReading(value: number): { percent: number; tone: "green" | "orange" | "red" } {
  const percent = Math.round(Math.min(1, Math.max(0, value)) * 200) / 2;
  return { percent, tone: percent > 90 ? "red" : percent > 75 ? "orange" : "green" };
}

export function VolumeControl2000() {
  const page = useMusicPage();
  const { player } = page;
  const { text } = useLabels();
  // It is for what sounds: the radio has a volume of its own.
  const radioVolume = useRadio((radio) => (radio.playing ? radio.volume : undefined));
  const musicVolume = usePlayerState((state) => state.volume);
  const volume = radioVolume ?? musicVolume;
  const isOpen = usePageState((state) => state.volumeOpen);
  const { percent, tone } = levelMeterReading(volume);
  const shown = `${percent.toLocaleString(page.language(), { maximumFractionDigits: 1 })} %`;
  const toggle = useRef<HTMLButtonElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  // It closes by itself, and the keyboard goes on where it was opened.
  useLayoutEffect(() => {
    if (!isOpen && panel.current?.matches(":focus-within")) toggle.current?.focus();
  }, [isOpen]);
  const Icon = percent === 0 ? VolumeX : percent < 50 ? Volume1 : Volume2;
  return (
    <div className="volume">
      <OutputMeter2000 name={keyedText(spectrumTexts1605, page.language(), "outputLevel")} />
      <button
        ref={toggle}
        type="button"
        className="icon"
        data-field-code="5.1.55"
        data-help1602={`${withColon(text("volume"))} ${shown}`}
        aria-expanded={isOpen}
        aria-label={text("volume")}
        onClick={page.toggleVolume}
      >
        <Icon aria-hidden />
      </button>
      <div ref={panel} className="volume-panel" hidden={!isOpen}>
        <input
          type="range"
          data-field-id1988={3617}
          aria-label={text("volume")}
          aria-valuetext={shown}
          min={0}
          max={100}
          step={0.5}
          value={percent}
          style={{ "--done": percent / 100 } as CSSProperties}
          onFocus={page.holdVolume}
          onPointerDown={page.holdVolume}
          onBlur={page.releaseVolume}
          onKeyDown={({ key }) => key === "Escape" && page.toggleVolume()}
          onPointerUp={page.releaseVolume}
          onPointerCancel={page.releaseVolume}
          onChange={({ target }) => {
            const chosen = Number(target.value) / 100;
            if (radioVolume === undefined) {
              player.setVolume(chosen);
              savePlayerSettings(player);
            } else {
              radioStore1980.volume(chosen);
            }
            page.releaseVolume();
          }}
        />
        {/* The slider says it itself. */}
        <output className="number" data-tone={tone} aria-live="off">
          {shown}
        </output>
      </div>
    </div>
  );
}
