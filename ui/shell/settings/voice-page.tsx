import { Square, Volume2 } from "lucide-react";
import { errorMessage } from "../../../shared/errors";
import { useRoot, useRootState } from "../root/context";
import "./settings-page.css";

const PAUSES = [300, 800, 1500, 2000];

/** Switches the voice module on, and tells it when to speak. */
export function VoicePage() {
  const { translateText, locale, savePreference, runBusyOperation, showError, voice } = useRoot();
  const on = useRootState((state) => state.voiceEnabled);
  const busy = useRootState((state) => state.busy);
  const { autoSpeak, pause } = useRootState((state) => state.preferences);

  function switchModule(enabled: boolean): void {
    try {
      voice.setVoiceEnabled1010(enabled);
    } catch (error) {
      showError(errorMessage(error));
    }
  }
  const test = () =>
    runBusyOperation(() =>
      voice.speakText(
        translateText("Klangfach ist bereit. Nenne einen Interpreten, ein Album oder ein Lied."),
        locale(),
      ),
    );

  if (!voice.available) {
    return (
      <div className="settings-page">
        <h2>{translateText("Spracheingabe und Ansage")}</h2>
        <p className="card">
          {translateText(
            "Zuhören und vorlesen kann Klangfach nur unter Windows. Alles andere funktioniert hier wie gewohnt.",
          )}
        </p>
      </div>
    );
  }
  return (
    <div className="settings-page">
      <h2>{translateText("Spracheingabe und Ansage")}</h2>
      <section className="card">
        <div>
          <label className="choice" data-field-id1988="3075">
            <input
              type="checkbox"
              data-field-id1988="3076"
              checked={on}
              onChange={({ currentTarget }) => switchModule(currentTarget.checked)}
            />
            {translateText("Sprachmodul (Goodie)")}
          </label>
          <p className="quiet">
            {translateText(
              "Diese Einstellung gilt nur auf diesem Gerät. Sicherungen und Abgleich schalten das Sprachmodul nicht ein.",
            )}
          </p>
          {!on && (
            <p className="quiet">
              {translateText(
                "Ausgeschaltet: Mikrofon und Ansage bleiben aus. Manuelle Eingabe funktioniert weiterhin.",
              )}
            </p>
          )}
        </div>
        <label className="choice" data-field-id1988="3077">
          <input
            type="checkbox"
            data-field-id1988="3078"
            disabled={!on}
            checked={autoSpeak}
            onChange={({ currentTarget }) => savePreference("autoSpeak", currentTarget.checked)}
          />
          {translateText("Stellplatz beim Öffnen ansagen")}
        </label>
        <label className="field" data-field-id1988="3079">
          {translateText("Pause vor der Sprachaufnahme")}
          <select
            data-field-id1988="3080"
            disabled={!on}
            value={pause}
            onChange={({ currentTarget }) => savePreference("pause", Number(currentTarget.value))}
          >
            {/* A restored backup may hold another pause than those that are offered. */}
            {[...new Set([...PAUSES, pause])]
              .sort((a, b) => a - b)
              .map((time) => (
                <option key={time} value={time}>
                  {String(time / 1000).replace(".", ",")} s
                </option>
              ))}
          </select>
        </label>
        <div className="row">
          <button type="button" data-field-id1988="3778" disabled={!on || busy} onClick={test}>
            <Volume2 aria-hidden />
            {translateText("Ansage testen")}
          </button>
          <button type="button" data-field-id1988="3081" onClick={voice.stopVoiceOutput}>
            <Square aria-hidden />
            {translateText("Ansage stoppen")}
          </button>
        </div>
        <p className="quiet">
          {translateText(
            "Die Spracherkennung hängt von den auf deinem Windows-Gerät verfügbaren Sprachdiensten ab. Je nach Gerät wird eine Internetverbindung benötigt.",
          )}
        </p>
      </section>
    </div>
  );
}
