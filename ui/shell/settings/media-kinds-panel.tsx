import {
  kindLabel,
  type MediaKind,
  mediaKinds,
  normalizeVisibleKinds,
  toggleVisibleKind,
} from "../../../records/kinds";
import { useRoot, useRootState } from "../root/context";

interface MediaKindsProps {
  /** The stored preference. */
  value: unknown;
  onChange(kinds: MediaKind[]): void;
  tr(german: string): string;
}

export function MediaKindsPage() {
  const { translateText, savePreference } = useRoot();
  const visibleKinds = useRootState((state) => state.preferences.visibleKinds);
  return (
    <MediaKindsPanel1200
      value={visibleKinds}
      onChange={(kinds) => savePreference("visibleKinds", kinds)}
      tr={translateText}
    />
  );
}

/** Lets the user choose the kinds of media that the interface shows. */
export function MediaKindsPanel1200({ value, onChange, tr }: MediaKindsProps) {
  const visible = normalizeVisibleKinds(value);
  return (
    <>
      <h2>{tr("Medienarten")}</h2>
      <section className="card">
        <p>{tr("Wähle die Medienarten, die du verwenden möchtest. Mindestens eine bleibt sichtbar.")}</p>
        <div>
          {mediaKinds.map((kind) => (
            <label key={kind} className="choice" data-field-id1988="3201" data-field-key1988={kind}>
              <input
                type="checkbox"
                data-field-id1988="3202"
                checked={visible.includes(kind)}
                disabled={visible.length === 1 && visible.includes(kind)}
                onChange={() => onChange(toggleVisibleKind(visible, kind))}
              />
              {tr(kind === "VC" ? "VC – Videokassette" : kindLabel(kind))}
            </label>
          ))}
        </div>
        <p className="quiet">
          {tr(
            "Ausblenden erhält deine Daten. Vollsicherung und Datenaustausch enthalten auch ausgeblendete Medienarten.",
          )}
        </p>
      </section>
    </>
  );
}
