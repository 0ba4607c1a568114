import type { Language } from "../../../shared/languages";
import { printSelectionText } from "../../../texts/print-selection";
import { formatCount } from "../../shell/base/format-count";

/** What a list is chosen from: the media that the search found, or all. */
export type Basis = "filtered" | "all";

interface PrintBasisProps {
  basis: Basis;
  /** How many media there are of each. */
  found: number;
  all: number;
  language: Language;
  tr: (german: string) => string;
  onBasis(basis: Basis): void;
}

export function PrintBasis({ basis, found, all, language, tr, onBasis }: PrintBasisProps) {
  const say = (key: string) => printSelectionText(language, key);
  return (
    <div className="print-basis">
      <label data-field-id1988="3730">
        <span className="quiet">{say("basis")}</span>
        <select
          data-field-id1988="3731"
          value={basis}
          onChange={({ currentTarget }) => onBasis(currentTarget.value as Basis)}
        >
          <option value="filtered">
            {tr("Aktuelle Treffer")} ({formatCount(found, language)})
          </option>
          <option value="all">
            {tr("Gesamter Bestand")} ({formatCount(all, language)})
          </option>
        </select>
      </label>
      <p className="quiet">
        {tr("Die Druckliste verwendet die aktuelle Suche oder den gesamten Bestand.")} {say("hint")}
      </p>
    </div>
  );
}
