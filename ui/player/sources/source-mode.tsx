import type { SourceMode } from "../../../shared/music";
import { laptopSourceTexts6800 } from "../../../texts/music/sources";
import { keyedText } from "../../../texts/read";

interface SourceModeProps {
  mode: SourceMode;
  lang: string;
  disabled: boolean;
  onChange(mode: SourceMode): void;
}

/** Says whether the owner's laptop is at home, where the network drives are. */
export function SourceModeSelect6800({ disabled, lang, mode, onChange }: SourceModeProps) {
  const text = (key: string) => keyedText(laptopSourceTexts6800, lang, key);
  return (
    <label className="field" data-field-id1988="3944">
      {text("label")}
      <select
        value={mode}
        disabled={disabled}
        onChange={({ target }) => onChange(target.value === "travel" ? "travel" : "home")}
      >
        <option value="home">{text("home")}</option>
        <option value="travel">{text("travel")}</option>
      </select>
      <span className="quiet">{text(`${mode}Hint`)}</span>
    </label>
  );
}
