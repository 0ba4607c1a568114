import type { MusicRoot3000 } from "../../../shared/music";
import { sourceSwitchTexts3000 } from "../../../texts/music/controls";
import { keyedText } from "../../../texts/read";
import { musicSourceLabel } from "../request";

interface SourceSwitchProps {
  lang: string;
  /** Without a source there is nothing to switch. */
  root: MusicRoot3000 | undefined;
  label?: string;
  disabled: boolean;
  onChange(id: MusicRoot3000["id"], enabled: boolean): void;
}

export function SourceEnabledSwitch3000({ disabled, label, lang, onChange, root }: SourceSwitchProps) {
  if (!root) return null;
  const isOn = root.enabled !== false;
  return (
    <label className="choice source-switch" data-field-id1988="3945">
      <input
        type="checkbox"
        role="switch"
        aria-label={label ?? musicSourceLabel(lang, root)}
        aria-checked={isOn}
        checked={isOn}
        disabled={disabled}
        onChange={({ target }) => onChange(root.id, target.checked)}
      />
      {keyedText(sourceSwitchTexts3000, lang, isOn ? "on" : "off")}
    </label>
  );
}
