import { Ghost, Moon } from "lucide-react";
import type { BlackInk, ThemeName } from "../../../records/settings/theme-names";
import type { Language } from "../../../shared/languages";
import { paletteTexts, themeTexts } from "../../../texts/appearance";
import { keyedText } from "../../../texts/read";
import { inkColours1605, themeSwatches1605 } from "../base/theme/themes";
import "./palette-panel.css";

interface PaletteProps {
  lang: Language;
  theme: ThemeName;
  blackInk: BlackInk;
  halloween: boolean;
  /** The creature visits the windows. */
  visits: boolean;
  growl?: boolean;
  onTheme(theme: ThemeName): void;
  onBlackInk(ink: BlackInk): void;
  onHalloween(on: boolean): void;
  onVisits(on: boolean): void;
  onGrowl(on: boolean): void;
}

/** The colours of the interface, and the effects that play in its windows. */
export function PalettePanel1605(props: PaletteProps) {
  const { lang, theme, blackInk } = props;
  const text = (key: string) => keyedText(paletteTexts, lang, key);
  const colour = (id: string) => keyedText(themeTexts, lang, id);
  return (
    <section className="card palette-panel" aria-label={text("title")}>
      <h3>{text("title")}</h3>
      <div className="swatches">
        {themeSwatches1605.map(({ id, sample }) => (
          <button
            type="button"
            key={id}
            data-field-id1988="3670"
            data-field-key1988={id}
            aria-pressed={id === theme}
            onClick={() => props.onTheme(id)}
          >
            <Sample colour={sample} chosen={id === theme} />
            {colour(id)}
          </button>
        ))}
      </div>
      {theme === "black" && (
        <fieldset data-field-id1988="3671">
          <legend data-field-id1988="3672">{text("inkLegend")}</legend>
          <div className="swatches">
            {inkColours1605.map(({ id, sample }) => (
              <button
                type="button"
                key={id}
                data-field-id1988="3673"
                data-field-key1988={id}
                style={{ color: sample, borderColor: sample }}
                aria-pressed={id === blackInk}
                onClick={() => props.onBlackInk(id)}
              >
                <Sample colour={sample} chosen={id === blackInk} />
                {colour(id)}
              </button>
            ))}
          </div>
        </fieldset>
      )}
      <p className="quiet">{text("hint")}</p>
      <Effects {...props} />
    </section>
  );
}

function Sample({ colour, chosen }: { colour: string; chosen: boolean }) {
  return (
    <span className="sample" style={{ background: colour }} aria-hidden>
      {chosen && "✓"}
    </span>
  );
}

function Effects({ lang, halloween, visits, growl = true, onHalloween, onVisits, onGrowl }: PaletteProps) {
  const text = (key: string) => keyedText(paletteTexts, lang, key);
  const play = (event: string) => () => window.dispatchEvent(new Event(event));
  return (
    <fieldset data-field-id1988="3674">
      <legend data-field-id1988="3675">{text("halloweenLegend")}</legend>
      <div className="effects">
        <label className="choice" data-field-id1988="3676">
          <input
            type="checkbox"
            data-field-id1988="3677"
            checked={halloween}
            onChange={(event) => onHalloween(event.target.checked)}
          />
          {text("halloween")}
        </label>
        <button type="button" data-field-id1988="3678" onClick={play("kf-halloween1605-preview")}>
          <Moon aria-hidden />
          {text("halloweenPreview")}
        </button>
        <label className="choice" data-field-id1988="3679">
          <input
            type="checkbox"
            data-field-id1988="3680"
            checked={visits}
            onChange={(event) => onVisits(event.target.checked)}
          />
          {text("visits")}
        </label>
        <button type="button" data-field-id1988="3681" onClick={play("kf-krallmor1605-visit")}>
          <Ghost aria-hidden />
          {text("visitPreview")}
        </button>
        <label className="choice" data-field-code="2.1.59">
          <input
            type="checkbox"
            data-field-id1988="3682"
            checked={growl}
            onChange={(event) => onGrowl(event.target.checked)}
          />
          {text("growl")}
        </label>
      </div>
    </fieldset>
  );
}
