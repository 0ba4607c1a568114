import { Check } from "lucide-react";
import { useEffect, useId, useRef } from "react";
import { useRoot } from "../../ui/shell/root/context";
import { SourceLink } from "../source-link";
import type { CatalogPreview } from "./catalogue-details";

interface CatalogCheckProps {
  preview: CatalogPreview;
  video: boolean;
  /** Nothing closes the check. */
  onChange(preview: CatalogPreview | undefined): void;
  onUse(): void;
}

/** What a catalogue knows, to be looked over before the medium takes it. */
export function CatalogCheck({ preview, video, onChange, onUse }: CatalogCheckProps) {
  const { translateText } = useRoot();
  const id = useId();
  const section = useRef<HTMLElement>(null);
  useEffect(() => {
    section.current?.scrollIntoView({ block: "nearest" });
  }, []);
  const line = (number: number, german: string, name: "title" | "year" | "person") => (
    <label className="field" data-field-id1988={number}>
      {translateText(german)}
      <input
        value={preview[name]}
        list={name === "person" ? id : undefined}
        data-field-id1988={number + 1}
        onChange={({ currentTarget }) => onChange({ ...preview, [name]: currentTarget.value })}
      />
    </label>
  );
  return (
    <section ref={section} className="catalogue-check">
      <h3>{translateText("Katalogangaben prüfen")}</h3>
      <div className="photo-fields">
        {line(3268, "Titel", "title")}
        {line(3272, video ? "Hauptdarsteller" : "Autor", "person")}
        {line(3270, "Erscheinungsjahr", "year")}
      </div>
      <datalist id={id}>
        {preview.people.map((name) => (
          <option key={name} value={name} data-field-key1988={name} />
        ))}
      </datalist>
      <p className="quiet">
        {translateText(
          "Vorhandene Angaben bleiben erhalten. Einen Hauptdarsteller bitte selbst aus der Besetzung wählen.",
        )}
      </p>
      <div className="row">
        <button type="button" data-field-id1988="3275" onClick={onUse}>
          <Check aria-hidden />
          {translateText("Geprüfte Vorschläge in die Erfassung übernehmen")}
        </button>
        <button type="button" className="flat" data-field-id1988="3276" onClick={() => onChange(undefined)}>
          {translateText("Schließen")}
        </button>
        <SourceLink number={3274} url={preview.source} button />
      </div>
    </section>
  );
}
