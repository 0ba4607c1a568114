import { ImagePlus, Trash2 } from "lucide-react";
import { useState } from "react";
import type { PrintHeaderLine1200, PrintLogo1200 } from "../rules/print-template";
import type { TemplateFieldsProps } from "./list-tab";
import { NumberField } from "./number-field";

type Side = "left" | "right";
const sides: readonly (readonly [Side, string])[] = [
  ["left", "Logo links"],
  ["right", "Logo rechts"],
];

interface HeadTabProps extends TemplateFieldsProps {
  onLogoFile(side: Side, file: File): void;
}

/** What stands above the list on each page: four lines between two logos. */
export function HeadTab(props: HeadTabProps) {
  const { template, onChange, tr } = props;
  const [active, setActive] = useState(0);
  const line = template.lines[active] as PrintHeaderLine1200;
  return (
    <>
      <p className="quiet">
        {tr(
          "Logos links und rechts, vier frei formatierbare Zeilen in der Mitte. Der Kopf erscheint auf jeder Seite.",
        )}
      </p>
      <details className="print-logos">
        <summary data-field-id1988="3746">
          {tr("Logo links")} / {tr("Logo rechts")}
        </summary>
        <div className="print-fields">
          {sides.map(([side, label]) => (
            <LogoFields key={side} {...props} side={side} label={tr(label)} />
          ))}
        </div>
      </details>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be a row of buttons */}
      <div className="segments" role="group" aria-label={tr("Seitenkopf")}>
        {template.lines.map((_, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines are told apart by their place alone
            key={index}
            type="button"
            data-field-id1988="3754"
            data-field-key1988={index}
            aria-pressed={index === active}
            onClick={() => setActive(index)}
          >
            {tr("Zeile")} {index + 1}
          </button>
        ))}
      </div>
      <LineFields
        key={active}
        line={line}
        number={active + 1}
        tr={tr}
        onChange={(change) => onChange({ lines: template.lines.with(active, { ...line, ...change }) })}
      />
      <p className="quiet">
        {tr("Die Druckvorlage wird mit den Einstellungen gespeichert und in die Datensicherung aufgenommen.")}
      </p>
    </>
  );
}

function LogoFields({
  template,
  onChange,
  onLogoFile,
  busy,
  tr,
  side,
  label,
}: HeadTabProps & { side: Side; label: string }) {
  const logo: PrintLogo1200 = template[side];
  return (
    <fieldset className="print-logo" data-field-id1988="3747" data-field-key1988={side}>
      <legend data-field-id1988="3748">{label}</legend>
      {logo.data && <img src={logo.data} alt="" />}
      <label className="button" data-field-id1988="3749" aria-disabled={busy}>
        <ImagePlus aria-hidden />
        {tr("Logo wählen")}
        <input
          className="visually-hidden"
          type="file"
          accept="image/png,image/jpeg,image/webp"
          data-field-id1988="3750"
          disabled={busy}
          onChange={({ currentTarget }) => {
            const file = currentTarget.files?.[0];
            // The same file can be chosen again.
            currentTarget.value = "";
            if (file) onLogoFile(side, file);
          }}
        />
      </label>
      <NumberField
        label={tr("Logobreite (mm)")}
        value={logo.width}
        least={10}
        most={40}
        ids={["3751", "3752"]}
        onChange={(width) => onChange({ [side]: { ...logo, width } })}
      />
      <button
        type="button"
        className="flat"
        data-field-id1988="3753"
        disabled={!logo.data}
        onClick={() => onChange({ [side]: { ...logo, data: "" } })}
      >
        <Trash2 aria-hidden />
        {tr("Logo entfernen")}
      </button>
    </fieldset>
  );
}

interface LineFieldsProps {
  line: PrintHeaderLine1200;
  number: number;
  onChange(change: Partial<PrintHeaderLine1200>): void;
  tr: (german: string) => string;
}

function LineFields({ line, number, onChange, tr }: LineFieldsProps) {
  return (
    <fieldset className="print-fields" data-field-id1988="3755" data-field-key1988={number - 1}>
      <legend className="visually-hidden" data-field-id1988="3756">
        {tr("Zeile")} {number}
      </legend>
      <label className="field wide" data-field-id1988="3757">
        <span className="quiet">{tr("Text")}</span>
        <input
          maxLength={200}
          data-field-id1988="3758"
          value={line.text}
          onChange={({ currentTarget }) => onChange({ text: currentTarget.value })}
        />
      </label>
      <label className="field" data-field-id1988="3759">
        <span className="quiet">{tr("Schriftart")}</span>
        <select
          aria-label={tr("Schriftart")}
          data-field-id1988="3760"
          value={line.font}
          onChange={({ currentTarget }) => onChange({ font: currentTarget.value as typeof line.font })}
        >
          <option value="sans">Arial</option>
          <option value="serif">Georgia</option>
          <option value="mono">Courier New</option>
        </select>
      </label>
      <NumberField
        label={tr("Schriftgröße (pt)")}
        value={line.size}
        least={7}
        most={28}
        ids={["3761", "3762"]}
        onChange={(size) => onChange({ size })}
      />
      <label className="field" data-field-id1988="3763">
        <span className="quiet">{tr("Textausrichtung")}</span>
        <select
          aria-label={tr("Textausrichtung")}
          data-field-id1988="3764"
          value={line.align}
          onChange={({ currentTarget }) => onChange({ align: currentTarget.value as typeof line.align })}
        >
          <option value="left">{tr("Links")}</option>
          <option value="center">{tr("Mitte")}</option>
          <option value="right">{tr("Rechts")}</option>
        </select>
      </label>
      <label className="field" data-field-id1988="3765">
        <span className="quiet">{tr("Schriftfarbe")}</span>
        <input
          type="color"
          data-field-id1988="3766"
          value={line.color}
          onChange={({ currentTarget }) => onChange({ color: currentTarget.value })}
        />
      </label>
      <label className="choice" data-field-id1988="3767">
        <input
          type="checkbox"
          data-field-id1988="3768"
          checked={line.bold}
          onChange={({ currentTarget }) => onChange({ bold: currentTarget.checked })}
        />
        {tr("Fett")}
      </label>
      <label className="choice" data-field-id1988="3769">
        <input
          type="checkbox"
          data-field-id1988="3770"
          checked={line.italic}
          onChange={({ currentTarget }) => onChange({ italic: currentTarget.checked })}
        />
        {tr("Kursiv")}
      </label>
    </fieldset>
  );
}
