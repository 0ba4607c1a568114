import { Volume1, Volume2, VolumeX } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { savePlayerSettings } from "../page/player-settings";
import { useLabels, useMusicPage, usePlayerState } from "./context";

const OPEN_MS = 5000;

/** A share from 0 to 1 as it is shown: in half percents, and green, orange or red. */
export function levelMeterReading(value: number): { percent: number; tone: "green" | "orange" | "red" } {
  const percent = Math.round(Math.min(1, Math.max(0, value)) * 200) / 2;
  return { percent, tone: percent > 90 ? "red" : percent > 75 ? "orange" : "green" };
}

/** The panel with the slider closes by itself when nobody touches it any more. */
function useClosingPanel() {
  const [isOpen, setOpen] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const hold = () => clearTimeout(timer.current);
  const release = () => {
    hold();
    timer.current = setTimeout(() => setOpen(false), OPEN_MS);
  };
  useEffect(() => () => clearTimeout(timer.current), []);
  const toggle = () => {
    setOpen(!isOpen);
    if (isOpen) hold();
    else release();
  };
  return { hold, isOpen, release, toggle };
}

export function VolumeControl2000() {
  const page = useMusicPage();
  const { player } = page;
  const { text } = useLabels();
  const volume = usePlayerState((state) => state.volume);
  const { hold, isOpen, release, toggle } = useClosingPanel();
  const { percent, tone } = levelMeterReading(volume);
  const shown = `${percent.toLocaleString(page.language(), { maximumFractionDigits: 1 })} %`;
  const Icon = percent === 0 ? VolumeX : percent < 50 ? Volume1 : Volume2;
  return (
    <div className="volume">
      <button
        type="button"
        className="icon"
        data-field-code="5.1.55"
        data-help1602={`${text("volume")}: ${shown}`}
        aria-expanded={isOpen}
        aria-label={text("volume")}
        onClick={toggle}
      >
        <Icon aria-hidden />
      </button>
      <div className="volume-panel" hidden={!isOpen}>
        <input
          type="range"
          data-field-id1988={3617}
          aria-label={text("volume")}
          aria-valuetext={shown}
          min={0}
          max={100}
          step={0.5}
          value={percent}
          onFocus={hold}
          onPointerDown={hold}
          onBlur={release}
          onPointerUp={release}
          onPointerCancel={release}
          onChange={({ target }) => {
            player.setVolume(Number(target.value) / 100);
            savePlayerSettings(player);
            release();
          }}
        />
        <output className="number" data-tone={tone}>
          {shown}
        </output>
      </div>
    </div>
  );
}
