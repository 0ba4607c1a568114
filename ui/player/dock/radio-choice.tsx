/** The radio beside the music: what it is called, and a way to start it. */
import { Music, RadioTower } from "lucide-react";
import { type RadioState1980, radioStore1980 } from "../../../extras/radio/radio-store";
import { type RadioStation, radioStations } from "../../../shared/service-addresses";
import { radioTexts1980 } from "../../../texts/music/radio";
import { keyedText } from "../../../texts/read";
import { CardButton } from "../../shell/base/card";
import { useStore } from "../../shell/base/store";
import { useLabels, useMusicPage } from "../screens/context";
import "./radio.css";

export function useRadio<Selected>(select: (state: RadioState1980) => Selected): Selected {
  return useStore(radioStore1980, select);
}

/** Whether the radio has the speakers, or is about to take or to leave them. */
export const useRadioOwns = (): boolean => useRadio(radioStore1980.owns);

function useRadioText(): (key: string) => string {
  const page = useMusicPage();
  return (key) => keyedText(radioTexts1980, page.language(), key);
}

const germanNames = { oldies: "Oldie-Radio", charts: "Chart-Radio" };

/** Beside titles of music a station needs to be known as one. */
export function useStationName(): (station: RadioStation) => string {
  const page = useMusicPage();
  const text = useRadioText();
  return (station) => (page.language() === "de" ? germanNames[station] : text(station));
}

export function RadioChoice110() {
  const text = useRadioText();
  const nameOf = useStationName();
  const { errorCode, loading, playing, station } = useRadio((state) => state);
  return (
    <CardButton
      id="player-radio"
      field={3986}
      className="icon"
      name={text("title")}
      label={<RadioTower aria-hidden />}
    >
      <strong>{text("title")}</strong>
      <div className="radio-stations">
        {radioStations.map((id) => (
          <button
            data-field-id1988="3931"
            data-field-key1988={id}
            key={id}
            type="button"
            aria-pressed={playing && id === station}
            onClick={() => radioStore1980.play(id)}
          >
            {nameOf(id)}
          </button>
        ))}
      </div>
      {loading && <p role="status">{text("connecting")}</p>}
      {errorCode && (
        <p role="alert" className="fault">
          {text("failed")}
        </p>
      )}
      {playing && (
        <button type="button" className="flat" data-field-id1988="3932" onClick={radioStore1980.back}>
          <Music aria-hidden />
          {text("ready")}
        </button>
      )}
    </CardButton>
  );
}

/** Below the title that plays: that a station starts, or why none does. */
export function RadioStatus() {
  const radioText = useRadioText();
  const { text } = useLabels();
  const { errorCode, loading } = useRadio((state) => state);
  if (!loading && !errorCode) return null;
  const problem = errorCode === "no_successor" ? text("noResults") : radioText("failed");
  return (
    <span className={loading ? "quiet" : "fault"} role="status" data-field-id1988={3599}>
      {loading ? radioText("connecting") : problem}
    </span>
  );
}
