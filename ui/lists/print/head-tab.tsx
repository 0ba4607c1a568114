/*
 * Edits the head of the printed page: a logo on either side and the lines of text between them.
 * The template belongs to the caller, and the fields send it changes through onChange; the one
 * state held here is which line is being edited. A change to a line passes two steps: LineFields
 * names the changed property, then HeadTab merges it into the line and puts that into a copy of
 * all lines. LogoFields merges into its logo itself. A chosen picture file takes another way,
 * through onLogoFile together with its side.
 */
import { ImagePlus, Trash2 } from "lucide-react";
import { useState } from "react";
import type { PrintHeaderLine1200, PrintLogo1200 } from "../../../records/settings/print-template";
import { ChoiceField, NumberField, SwitchField } from "./fields";
import type { TemplateFieldsProps } from "./list-tab";

/**
 * The two names are also keys of the template: LogoFields reads template[side] and sends its
 * change under the same key.
 */
type Side = "left" | "right";
const sides: readonly (readonly [Side, string])[] = [
  ["left", "Logo links"],
  ["right", "Logo rechts"],
];

/**
 * The first of each pair is stored in the line and later looks up the font family for the print.
 * Without "as const" it would be a mere string and no longer fit the type of line.font. The names
 * of the fonts are shown untranslated.
 */
const fonts = [
  ["sans", "Arial"],
  ["serif", "Georgia"],
  ["mono", "Courier New"],
] as const;

interface HeadTabProps extends TemplateFieldsProps {
  /**
   * Gets the file as it was chosen; nothing has been checked or made smaller by then.
   */
  onLogoFile(side: Side, file: File): void;
}

/** What stands above the list on each page: four lines between two logos. */
export function HeadTab(props: HeadTabProps) {
  // props stays whole because LogoFields needs nearly all of it.
  const { template, onChange, tr } = props;
  // The place of the line, counted from 0, while its button shows one more: index 0 is "Zeile 1".
  const [active, setActive] = useState(0);
  // The cast rests on active being a valid place: it starts at 0 and is set from the places of
  // template.lines alone. A template without lines, or one that loses lines while this is open,
  // would break it.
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
  // Both changes below spread this logo first, because onChange replaces the whole object of a
  // side: a new width keeps the picture, and removing the picture, which sets data to "", keeps
  // the width.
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
            // The file has to be taken out before the value is emptied, as that empties the
            // input's files too.
            const file = currentTarget.files?.[0];
            // The same file can be chosen again.
            currentTarget.value = "";
            // Without a chosen file there is nothing to pass on, and the logo stays as it is.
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
  /**
   * Gets just the changed property, such as { bold: true }; HeadTab lays it over the rest of the
   * line.
   */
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
      <ChoiceField
        label={tr("Schriftart")}
        value={line.font}
        options={fonts}
        ids={["3759", "3760"]}
        onChange={(font) => onChange({ font })}
      />
      <NumberField
        label={tr("Schriftgröße (pt)")}
        value={line.size}
        least={7}
        most={28}
        ids={["3761", "3762"]}
        onChange={(size) => onChange({ size })}
      />
      <ChoiceField
        label={tr("Textausrichtung")}
        value={line.align}
        options={[
          ["left", tr("Links")],
          ["center", tr("Mitte")],
          ["right", tr("Rechts")],
        ]}
        ids={["3763", "3764"]}
        onChange={(align) => onChange({ align })}
      />
      <label className="field" data-field-id1988="3765">
        <span className="quiet">{tr("Schriftfarbe")}</span>
        <input
          type="color"
          data-field-id1988="3766"
          value={line.color}
          onChange={({ currentTarget }) => onChange({ color: currentTarget.value })}
        />
      </label>
      <SwitchField
        label={tr("Fett")}
        on={line.bold}
        ids={["3767", "3768"]}
        onChange={(bold) => onChange({ bold })}
      />
      <SwitchField
        label={tr("Kursiv")}
        on={line.italic}
        ids={["3769", "3770"]}
        onChange={(italic) => onChange({ italic })}
      />
    </fieldset>
  );
}
