/** Lets a person say which column of a table means what. */
import { useState } from "react";
import {
  type ColumnMapping,
  defaultColumnMapping,
  type ImportField,
  importFieldNames,
} from "../../../exchange/documents/import/fields";
import type { TableOutline } from "../../../exchange/documents/import/messages";
import { formatCount } from "../../shell/base/format-count";
import { useRoot } from "../../shell/root/context";
import { fieldName } from "./field-names";

/** What every medium needs; the others are seldom mapped by hand. */
const mainFields: readonly ImportField[] = ["kind", "artist", "title", "shelf", "position"];
const otherFields = importFieldNames.filter((field) => !mainFields.includes(field));

export interface ColumnMappingPanelProps {
  tables: readonly TableOutline[];
  /** Nothing was found in the tables. */
  isEmpty: boolean;
  busy: boolean;
  /** German; why the last mapping gave no preview. */
  error: string;
  /** Something was chosen that the preview doesn't show yet. */
  onChange(): void;
  onRemap(table: number, mapping: ColumnMapping): void;
  onReset(): void;
}

export function ColumnMappingPanel(props: ColumnMappingPanelProps) {
  const { tables, isEmpty, busy, error, onChange, onRemap, onReset } = props;
  const { translateText, locale } = useRoot();
  const [index, setIndex] = useState(0);
  const table = tables[index];
  const [mapping, setMapping] = useState<ColumnMapping>(() => (table ? defaultColumnMapping(table) : {}));
  // Nobody would look for the way out of a list without names.
  const [needsMapping] = useState(isEmpty || !tables.some(hasNames));
  if (!table) return null;

  function chooseTable(chosen: number): void {
    setIndex(chosen);
    setMapping(defaultColumnMapping(tables[chosen] ?? { headers: [] }));
    onChange();
  }
  function chooseColumn(field: ImportField, column: string): void {
    const { [field]: _, ...others } = mapping;
    setMapping(column === "" ? others : { ...others, [field]: Number(column) });
    onChange();
  }
  const select = (field: ImportField) => (
    <ColumnSelect
      key={field}
      field={field}
      headers={table.headers}
      column={mapping[field]}
      busy={busy}
      onChoose={chooseColumn}
    />
  );

  return (
    <details className="import-mapping" open={needsMapping}>
      <summary data-field-id1988="3373">{translateText("Spalten zuordnen")}</summary>
      <div className="stack">
        <label className="field" data-field-id1988="3374">
          {translateText("Tabellenblatt")}
          <select
            value={index}
            disabled={busy}
            data-field-id1988="3375"
            onChange={({ target }) => chooseTable(Number(target.value))}
          >
            {tables.map(({ name, rowCount }, place) => (
              <option key={name} value={place}>
                {name} · {formatCount(rowCount, locale())}
              </option>
            ))}
          </select>
        </label>
        <div className="import-columns">{mainFields.map(select)}</div>
        <details>
          <summary data-field-id1988="3376">{translateText("Weitere Angaben")}</summary>
          <div className="import-columns">{otherFields.map(select)}</div>
        </details>
        <p className="quiet">
          {translateText(
            "Eine geänderte Spaltenzuordnung übernimmt nur das gewählte Tabellenblatt. Separate Liedblätter werden dabei nicht automatisch übernommen.",
          )}
        </p>
        <div className="row">
          <button
            type="button"
            data-field-id1988="3377"
            disabled={busy}
            onClick={() => onRemap(index, mapping)}
          >
            {translateText("Vorschau erstellen")}
          </button>
          <button type="button" className="flat" data-field-id1988="3378" disabled={busy} onClick={onReset}>
            {translateText("Originale Dateivorschau")}
          </button>
        </div>
        {error && (
          <p className="notice danger" role="alert" data-field-id1988="3379">
            {translateText(error)}
          </p>
        )}
      </div>
    </details>
  );
}

function hasNames(table: TableOutline): boolean {
  const { artist, title } = defaultColumnMapping(table);
  return artist !== undefined && title !== undefined;
}

interface ColumnSelectProps {
  field: ImportField;
  headers: readonly string[];
  column: number | undefined;
  busy: boolean;
  onChoose(field: ImportField, column: string): void;
}

function ColumnSelect({ field, headers, column, busy, onChoose }: ColumnSelectProps) {
  const { translateText, language } = useRoot();
  return (
    <label className="field" data-field-id1988="3371" data-field-key1988={field}>
      {fieldName(field, language(), translateText)}
      <select
        value={column ?? ""}
        disabled={busy}
        data-field-id1988="3372"
        data-field-key1988={field}
        onChange={({ target }) => onChoose(field, target.value)}
      >
        <option value="">{translateText("Nicht übernehmen")}</option>
        {headers.map((header, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a table may have two columns of one title
          <option key={place} value={place}>
            {place + 1} · {header || "—"}
          </option>
        ))}
      </select>
    </label>
  );
}
