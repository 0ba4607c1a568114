/** The page of the internet radio. */
import { ChevronDown, Play, RadioTower, Square } from "lucide-react";
import { type CSSProperties, useEffect } from "react";
import { RADIO_STATIONS, radioStations } from "../../shared/service-addresses";
import { radioTexts1980 } from "../../texts/music/radio";
import { keyedText } from "../../texts/read";
import { useStore } from "../../ui/shell/base/store";
import { useRoot } from "../../ui/shell/root/context";
import { AudioSpectrum1605 } from "../spectrum/audio-spectrum";
import { useMayOpenSpectrum } from "../windows/workspace";
import { radioStore1980 } from "./radio-store";
import "./radio-panel.css";

const REFRESH_MS = 1000;

export function RadioPage() {
  const { language } = useRoot();
  return <RadioPanel1980 lang={language()} />;
}

export function RadioPanel1980({ lang }: { lang: string }) {
  const { errorCode, loading, playing, station, volume } = useStore(radioStore1980, (state) => state);
  const mayOpenSpectrum = useMayOpenSpectrum();
  const text = (key: string) => keyedText(radioTexts1980, lang, key);
  useEffect(() => {
    void radioStore1980.refresh();
    const timer = setInterval(radioStore1980.refresh, REFRESH_MS);
    return () => clearInterval(timer);
  }, []);
  return (
    <section className="radio-page">
      <h2>{text("title")}</h2>
      <p className="quiet">{text("note")}</p>
      <div className="card">
        <details>
          <summary data-field-id1988="3981">
            <RadioTower aria-hidden />
            <span>
              <span className="quiet">{text("title")}</span> <strong>{text(station)}</strong>{" "}
              <span className="quiet">{RADIO_STATIONS[station].name}</span>
            </span>
            <ChevronDown aria-hidden />
          </summary>
          <div className="stations">
            {radioStations.map((id) => (
              <button
                key={id}
                type="button"
                className="tile"
                data-field-id1988={3781}
                data-field-key1988={id}
                aria-pressed={id === station}
                onClick={() => radioStore1980.play(id)}
              >
                <strong>{text(id)}</strong>
                <span className="quiet">{RADIO_STATIONS[id].name}</span>
              </button>
            ))}
          </div>
        </details>
        <p
          role="status"
          className={playing ? "state on" : errorCode ? "visually-hidden" : "state"}
          data-field-id1988={3782}
        >
          {text(loading ? "connecting" : playing ? "playing" : "ready")}
        </p>
        {errorCode && (
          <p role="alert" className="notice danger" data-field-id1988={3783}>
            {text("failed")}
          </p>
        )}
        <div className="row">
          <button
            type="button"
            className="primary"
            data-field-id1988={3784}
            data-field-code="8.1.3784"
            disabled={loading}
            onClick={() => radioStore1980.play(station)}
          >
            <Play aria-hidden />
            {text("start")}
          </button>
          <button
            type="button"
            data-field-id1988={3785}
            disabled={!playing && !loading}
            onClick={radioStore1980.stop}
          >
            <Square aria-hidden />
            {text("stop")}
          </button>
          <label className="volume" data-field-id1988={3786}>
            {text("volume")}
            <input
              type="range"
              autoComplete="off"
              data-field-id1988={3787}
              min={0}
              max={1}
              step={0.01}
              value={volume}
              style={{ "--done": volume } as CSSProperties}
              onChange={({ target }) => radioStore1980.volume(target.valueAsNumber)}
            />
          </label>
        </div>
      </div>
      <AudioSpectrum1605 lang={lang} mayOpen={mayOpenSpectrum} />
    </section>
  );
}
