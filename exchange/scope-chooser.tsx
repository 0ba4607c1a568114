import { useId } from "react";
import { isFullScope, normalizeScopeKinds } from "../documents/backup-scope";
import { kindLabel, type MediaKind, mediaKinds } from "../records/kinds";
import type { Language } from "../shared/languages";
import { backupScopeTextsFor } from "../texts/backup-scope";
import { translateChain } from "../texts/translate";
import "./scope-chooser.css";

interface BackupScopeChooserProps {
  lang: Language;
  /** Absent: all that are available. */
  value: readonly MediaKind[] | undefined;
  onChange(kinds: MediaKind[] | undefined): void;
  availableKinds?: readonly MediaKind[];
  disabled?: boolean;
  legend?: string;
  /** The kinds are to be replaced, not saved. */
  restore?: boolean;
}

/** Lets the user choose the kinds of media of a backup or a restore. One always stays chosen. */
export function BackupScopeChooser({
  lang,
  value,
  onChange,
  availableKinds = mediaKinds,
  disabled = false,
  legend,
  restore = false,
}: BackupScopeChooserProps) {
  const id = useId();
  const texts = backupScopeTextsFor(lang);
  const chosen = normalizeScopeKinds(value, availableKinds);
  const all = chosen.length === availableKinds.length;
  const note = restore ? texts.restoreHint : isFullScope(chosen) ? texts.fullHint : texts.partialHint;

  function toggle(kind: MediaKind): void {
    const kinds = mediaKinds.filter((other) => chosen.includes(other) !== (other === kind));
    if (kinds.length > 0) onChange(kinds.length === availableKinds.length ? undefined : kinds);
  }

  return (
    <fieldset className="backup-media-selector" data-field-id1988="3180" disabled={disabled}>
      <legend data-field-id1988="3181">{legend ?? texts.title}</legend>
      <p className="quiet">{texts.hint}</p>
      <div className="backup-media-choices">
        <label className="choice" data-field-id1988="3182">
          <input
            type="checkbox"
            name={`${id}-all`}
            data-field-id1988="3183"
            checked={all}
            onChange={() => onChange(undefined)}
          />
          {texts.all}
        </label>
        {availableKinds.map((kind) => (
          <label key={kind} className="choice" data-field-id1988="3184" data-field-key1988={kind}>
            <input
              type="checkbox"
              name={`${id}-${kind}`}
              data-field-id1988="3185"
              checked={chosen.includes(kind)}
              onChange={() => toggle(kind)}
            />
            {translateChain(lang, kindLabel(kind))}
          </label>
        ))}
      </div>
      <p className="backup-scope-note quiet">{note}</p>
    </fieldset>
  );
}
