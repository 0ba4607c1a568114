import { useRoot, useRootState } from "../root/context";
import "./settings-page.css";

/** Decides for which tapes counter readings show. */
export function CountersPage() {
  const { translateText, savePreference } = useRoot();
  const preferences = useRootState((state) => state.preferences);
  const choice = (kind: "MC" | "TB", label: string) => (
    <label className="choice" data-field-id1988="3082" data-field-key1988={kind}>
      <input
        type="checkbox"
        data-field-id1988="3083"
        checked={preferences[`counter${kind}`]}
        onChange={({ currentTarget }) => savePreference(`counter${kind}`, currentTarget.checked)}
      />
      {translateText(label)}
    </label>
  );
  return (
    <div className="settings-page">
      <h2>{translateText("Zählerstände für MC / TB")}</h2>
      <section className="card">
        <div>
          {choice("MC", "Anfangszählerstände für MC")}
          {choice("TB", "Anfangszählerstände für TB")}
        </div>
        <p className="quiet">{translateText("Ausblenden löscht keine erfassten Zählerstände.")}</p>
      </section>
    </div>
  );
}
