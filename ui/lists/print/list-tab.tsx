/*
 * Edits how the list is sorted, laid out and filled with columns and extra details. The settings
 * live with the caller: fields send the changed part of the template through onChange, while
 * printing songs is no part of the template and goes through onTracks. Sort order and songs act on
 * the rest: sorting by song locks the song switch, and without songs their columns aren't offered.
 * ColumnChoice works out which columns are in force and which of them may be switched.
 */
import {
  type PrintColumn,
  type PrintTemplate1200,
  printColumnLabels1200,
  printColumns1200,
  trackColumns1200,
} from "../../../records/settings/print-template";
import { usesTrackSort } from "../../../records/sort";
import { SortCriteriaEditor } from "../sort-criteria-editor";
import { columnsInForce, forcedColumns } from "./columns-in-force";
import { ChoiceField, NumberField, SwitchField } from "./fields";

export interface TemplateFieldsProps {
  template: PrintTemplate1200;
  /**
   * The change holds the altered fields alone, so the caller has to merge it into the template and
   * not replace the template with it.
   */
  onChange(change: Partial<PrintTemplate1200>): void;
  busy: boolean;
  tr: (german: string) => string;
}

interface ListTabProps extends TemplateFieldsProps {
  withTracks: boolean;
  onTracks(included: boolean): void;
  /** The list holds media of several kinds. */
  mixed: boolean;
  /** Only the songs that the search asks for are printed. */
  searchesTracks: boolean;
}

/** The order of the list and what it says about each entry. */
export function ListTab(props: ListTabProps) {
  const { template, onChange, busy, tr, withTracks, onTracks, searchesTracks } = props;
  // Locks the switch for songs but doesn't turn it on: the switch still shows withTracks as the
  // caller gives it. It also goes first in choosing the hint below, before searchesTracks.
  const byTrack = usesTrackSort(template.sort);
  return (
    <>
      <SortCriteriaEditor
        value={template.sort}
        onChange={(sort) => onChange({ sort })}
        tr={tr}
        disabled={busy}
      />
      <div className="print-fields">
        <ChoiceField
          label={tr("Ausrichtung")}
          value={template.orientation}
          options={[
            ["portrait", tr("Hochformat")],
            ["landscape", tr("Querformat")],
          ]}
          ids={["3732", "3733"]}
          onChange={(orientation) => onChange({ orientation })}
        />
        <NumberField
          label={tr("Tabellenschrift (pt)")}
          value={template.fontSize}
          least={8}
          most={16}
          ids={["3734", "3735"]}
          onChange={(fontSize) => onChange({ fontSize })}
        />
      </div>
      <div>
        <SwitchField
          label={tr("Lieder mitdrucken")}
          on={withTracks}
          disabled={byTrack}
          ids={["3736", "3737"]}
          onChange={onTracks}
        />
        {withTracks && (
          <p className="quiet">
            {byTrack
              ? tr(
                  "Bei einer Liedsortierung werden die Liedzeilen in derselben Reihenfolge wie die Treffer gedruckt.",
                )
              : searchesTracks
                ? tr("Es werden nur die Lieder gedruckt, die zur aktuellen Suche passen.")
                : tr("Alle hinterlegten Lieder der ausgewählten Medien werden gedruckt.")}
          </p>
        )}
      </div>
      <ColumnChoice {...props} />
      <fieldset className="print-choices" data-field-id1988="3742">
        <legend data-field-id1988="3743">{tr("Zusatzangaben")}</legend>
        {extras.map(([field, label]) => (
          <SwitchField
            key={field}
            label={tr(label)}
            on={template[field]}
            ids={["3744", "3745"]}
            itemKey={field}
            onChange={(on) => onChange({ [field]: on })}
          />
        ))}
      </fieldset>
      <p className="quiet">
        {tr("Fach und Nummer entsprechen dem Ablageort. Die Nummer wird beim Drucken nicht neu vergeben.")}
      </p>
    </>
  );
}

/**
 * The first of each pair is a yes-or-no field of the template, read as template[field] and written
 * back under the same name. "as const" keeps these names exact for the type check.
 */
const extras = [
  ["showDate", "Datum"],
  ["showCount", "Anzahl der Einträge"],
  ["showPageNumbers", "Seitenzahlen"],
] as const;

function ColumnChoice({ template, onChange, tr, withTracks, mixed }: ListTabProps) {
  // What is in force can differ from the stored choice in template.columns. The switches show the
  // former, but a change is made to the latter, so a column that is merely in force now isn't
  // stored along with it.
  const shown = columnsInForce(template, withTracks);
  const forced = forcedColumns(template);
  // Counts the song columns in force, so that the last one can be locked below.
  const shownTracks = shown.filter((column) => trackColumns1200.includes(column));
  // A column that can't be switched: shelf and position in any list, those that the template
  // forces, the kind in a mixed list, and the last song column left. With two song columns shown
  // both can be switched off; once one is gone, the other is locked. A song column that isn't
  // shown can still be added.
  const isFixed = (column: PrintColumn) =>
    column === "shelf" ||
    column === "position" ||
    forced.includes(column) ||
    (column === "kind" && mixed) ||
    (shownTracks.length === 1 && shownTracks[0] === column);
  return (
    <fieldset className="print-choices" data-field-id1988="3738">
      <legend data-field-id1988="3739">{tr("Spalten auswählen")}</legend>
      {printColumns1200
        .filter((column) => withTracks || !trackColumns1200.includes(column))
        .map((column) => (
          <SwitchField
            key={column}
            label={tr(printColumnLabels1200[column])}
            on={shown.includes(column) || (column === "kind" && mixed)}
            disabled={isFixed(column)}
            ids={["3740", "3741"]}
            itemKey={column}
            onChange={(on) =>
              onChange({
                columns: on
                  ? [...template.columns, column]
                  : template.columns.filter((other) => other !== column),
              })
            }
          />
        ))}
      {mixed && <p className="quiet">{tr("Bei gemischten Medien wird die Medienart mitgedruckt.")}</p>}
    </fieldset>
  );
}
