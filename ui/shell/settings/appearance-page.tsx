import { ChevronRight, Eye } from "lucide-react";
import type { AppPreferences } from "../../../records/settings/preferences";
import { languageOptions } from "../../../texts/languages";
import { useRoot, useRootState } from "../root/context";
import { PalettePanel1605 } from "./palette-panel";
import { SourceDisplaySetting1973 } from "./source-display-setting";
import "./settings-page.css";

const NUMBERS_HELP =
  "Die kleinen Nummern kennzeichnen Felder und Schaltflächen eindeutig. Sie bleiben bei einem Sprachwechsel gleich. Für eine Erklärung kurz mit der Maus stehen bleiben oder auf die Hilfe klicken.";

export function AppearancePage() {
  const { translateText, savePreference, navigateTo } = useRoot();
  const preferences = useRootState((state) => state.preferences);
  const { lang } = preferences;
  return (
    <div className="settings-page">
      <h2>{translateText("Sprache und Darstellung")}</h2>
      <section className="card">
        <label className="field" data-field-id1988="3071">
          {translateText("Sprache")}
          <select
            data-field-id1988="3072"
            value={lang}
            onChange={(event) => savePreference("lang", event.target.value as AppPreferences["lang"])}
          >
            {languageOptions.map(({ code, label }) => (
              <option key={code} value={code} lang={code} data-field-key1988={code}>
                {label}
              </option>
            ))}
          </select>
        </label>
      </section>
      <section className="card">
        <label className="choice" data-field-code="2.1.8" title={translateText(NUMBERS_HELP)}>
          <input
            type="checkbox"
            data-field-id1988="3068"
            checked={preferences.fieldNumbers}
            onChange={(event) => savePreference("fieldNumbers", event.target.checked)}
          />
          {translateText("Feldnummern anzeigen")}
        </label>
        <details>
          <summary data-field-id1988="3069">{translateText("Feldnummern und Feldhilfe")}</summary>
          <p className="quiet">{translateText(NUMBERS_HELP)}</p>
        </details>
      </section>
      <section className="card">
        <h3>{translateText("Medienarten")}</h3>
        <button
          type="button"
          className="tile"
          data-field-id1988="3070"
          onClick={() => navigateTo("media1200")}
        >
          <Eye aria-hidden />
          <span className="menu-entry-number1203">2.1.1</span>
          <span>{translateText("Medienarten ein- und ausblenden")}</span>
          <ChevronRight aria-hidden />
        </button>
      </section>
      <PalettePanel1605
        lang={lang}
        theme={preferences.theme}
        blackInk={preferences.blackInk}
        halloween={preferences.halloween}
        visits={preferences.krallmorMode2000 !== "off"}
        growl={preferences.krallmorGrowl1980}
        onTheme={(theme) => savePreference("theme", theme)}
        onBlackInk={(ink) => savePreference("blackInk", ink)}
        onHalloween={(on) => savePreference("halloween", on)}
        onVisits={(on) => savePreference("krallmorMode2000", on ? "normal" : "off")}
        onGrowl={(on) => savePreference("krallmorGrowl1980", on)}
      />
      <section className="card">
        <label className="choice" data-field-id1988="3073">
          <input
            type="checkbox"
            data-field-id1988="3074"
            checked={preferences.covers}
            onChange={(event) => savePreference("covers", event.target.checked)}
          />
          {translateText("Cover anzeigen")}
        </label>
        <SourceDisplaySetting1973 lang={lang} />
      </section>
    </div>
  );
}
