/*
 * Shows the development history of one of two products at one of three lengths, as a dated list in
 * the language given. HistoryPage takes language and translation from the root and passes them on,
 * so the component below works without a root. Product and length are kept in the component
 * itself, and each change asks historyEntries for the list anew.
 */
import { useState } from "react";
import {
  type developmentHistoryDocument1010 as history,
  historyEntries,
  productLabels,
} from "../../../texts/history";
import { useRoot } from "../root/context";
import "./history-page.css";

/**
 * The position is the level passed to historyEntries: "Kurz" is 0 and "Ausführlich" is 2. Changing
 * the order would change what each button shows.
 */
const LEVELS = ["Kurz", "Überblick", "Ausführlich"];

interface DevelopmentHistoryProps {
  /**
   * Limited to the languages that the entries have texts for, since it picks the text of each
   * entry directly. In upper case it also ends the name of the linked file: "el" gives "EL".
   */
  lang: keyof (typeof history.entries)[number]["text"];
  /**
   * Translates the fixed German texts around the list; the entries bring their own translations.
   */
  tr: (german: string) => string;
}

export function HistoryPage() {
  const { language, translateText } = useRoot();
  return <DevelopmentHistory1010 lang={language()} tr={translateText} />;
}

/**
 * The two choices don't touch each other, so changing the product keeps the length. Both are lost
 * on unmount, and the next visit starts with "diz" at the shortest length. The link at the end
 * depends on the language only, not on the product or length chosen.
 */
export function DevelopmentHistory1010({ lang, tr }: DevelopmentHistoryProps) {
  const [product, setProduct] = useState<keyof typeof productLabels>("diz");
  const [level, setLevel] = useState(0);
  return (
    <div className="history-page">
      <header>
        <h2>{tr("Entwicklungshistorie")}</h2>
        <p className="quiet">
          {tr("Belegte Anfänge: 30.09.2026. Der Zeitpunkt der ersten Idee ist nicht sicher nachgewiesen.")}
        </p>
      </header>
      <div className="row">
        <fieldset className="segments" aria-label={tr("Medium")}>
          {(["kf", "diz"] as const).map((code) => (
            <button
              key={code}
              type="button"
              data-field-id1988="3368"
              data-field-key1988={code}
              aria-pressed={code === product}
              onClick={() => setProduct(code)}
            >
              {productLabels[code]}
            </button>
          ))}
        </fieldset>
        <fieldset className="segments" aria-label={tr("Entwicklungshistorie")}>
          {LEVELS.map((label, index) => (
            <button
              key={label}
              type="button"
              data-field-id1988="3369"
              data-field-key1988={label}
              aria-pressed={index === level}
              onClick={() => setLevel(index)}
            >
              {tr(label)}
            </button>
          ))}
        </fieldset>
      </div>
      <ol className="history-entries">
        {historyEntries(product, level).map(({ date, id, text }) => (
          <li key={id} data-field-key1988={id}>
            <h3>{date}</h3>
            <p>{text[lang]}</p>
          </li>
        ))}
      </ol>
      <p className="quiet">
        {tr(
          "Ich = der Entwickler. Die Historie beschreibt belegte Schritte; geplante Funktionen sind als offen erkennbar.",
        )}
      </p>
      <a
        href={`/history/KF-Historie-1010-${lang.toUpperCase()}.txt`}
        target="_blank"
        rel="noreferrer"
        data-field-id1988="3370"
      >
        {tr("Lesbare Quellen öffnen")}
      </a>
    </div>
  );
}
