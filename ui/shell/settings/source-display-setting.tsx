import { useLayoutEffect, useState } from "react";
import type { Language } from "../../../shared/languages";
import { sourceDisplayTexts } from "../../../texts/appearance";
import { keyedText } from "../../../texts/read";
import { applySourceDisplay1973, type SourceDisplay } from "../preferences/source-display";

export function SourceDisplaySetting1973({ lang }: { lang: Language }) {
  const [display, setDisplay] = useState<SourceDisplay>("point");
  useLayoutEffect(() => setDisplay(applySourceDisplay1973()), []);
  const text = (key: string) => keyedText(sourceDisplayTexts, lang, key);
  return (
    <label className="field" data-field-code="2.1.58">
      {text("label")}
      <select
        data-field-id1988="3798"
        value={display}
        onChange={(event) => setDisplay(applySourceDisplay1973(event.target.value as SourceDisplay))}
      >
        <option value="point">{text("point")}</option>
        <option value="text">{text("text")}</option>
      </select>
      <span className="quiet">
        {text("colours")}
        <br />
        {text("locations")}
      </span>
    </label>
  );
}
