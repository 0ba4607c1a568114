import { Check } from "lucide-react";
import { type CSSProperties, useEffect, useRef, useState } from "react";
import { highlightPalette1602, highlightStyle1602, readHighlight, saveHighlight } from "../rows/highlight";
import { useLabels } from "../screens/context";

/** The colour of the row that plays. */
export function HighlightChoice() {
  const { help, player: playerText } = useLabels();
  const [chosen, setChosen] = useState(readHighlight);
  const group = useRef<HTMLFieldSetElement>(null);

  useEffect(() => {
    const section = group.current?.closest<HTMLElement>(".music-page");
    if (!section) return;
    const page = section.ownerDocument.documentElement;
    const paint = () => {
      const style = highlightStyle1602(chosen, getComputedStyle(page).getPropertyValue("--panel").trim());
      section.style.setProperty("--playing", style.background);
      section.style.setProperty("--on-playing", style.foreground);
    };
    paint();
    const observer = new MutationObserver(paint);
    observer.observe(page, { attributes: true });
    return () => observer.disconnect();
  }, [chosen]);

  return (
    <fieldset ref={group} className="highlights" aria-label={playerText("colors")}>
      {highlightPalette1602.map(({ dark, id, light }) => (
        <button
          key={id}
          type="button"
          className="bare swatch"
          data-field-id1988={3577}
          data-field-key1988={id}
          aria-label={playerText(id)}
          aria-pressed={chosen === id}
          data-help1602={help("color")}
          style={{ "--swatch": `linear-gradient(135deg, ${light} 50%, ${dark} 50%)` } as CSSProperties}
          onClick={() => {
            saveHighlight(id);
            setChosen(id);
          }}
        >
          {chosen === id && <Check aria-hidden size={12} />}
        </button>
      ))}
    </fieldset>
  );
}
