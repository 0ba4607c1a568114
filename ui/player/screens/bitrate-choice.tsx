import { MINIMUM_BITRATES } from "../../../shared/music";
import { useIsBlocked, useLabels } from "./context";

interface BitrateChoiceProps {
  value: number;
  onChange(bitrate: number): void;
}

/** The bitrate below which MP3 files stay out of the lists. */
export function MinimumBitrateChoice({ onChange, value }: BitrateChoiceProps) {
  const { text } = useLabels();
  const isBlocked = useIsBlocked();
  return (
    <label className="field" data-field-id1988={3506}>
      {text("minimumBitrate")} (MP3)
      <select
        data-field-id1988={3507}
        value={value}
        disabled={isBlocked}
        onChange={({ target }) => onChange(Number(target.value))}
      >
        {MINIMUM_BITRATES.map((bitrate) => (
          <option key={bitrate} value={bitrate}>
            {bitrate / 1000} kbit/s
          </option>
        ))}
      </select>
    </label>
  );
}
