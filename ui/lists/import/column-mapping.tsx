/** Lets a person say which column of a table means what. */
import { type Ref, useEffect, useRef, useState } from "react";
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
  isOpen: boolean;
  onToggle(isOpen: boolean): void;
  busy: boolean;
  /** German; why the last mapping gave no preview. */
  error: string;
  /** Something was chosen that the preview doesn't show yet. */
  onChange(): void;
  onRemap(table: number, mapping: ColumnMapping): void;
  onReset(): void;
}

export function ColumnMappingPanel(props: ColumnMappingPanelProps) {
  const { tables, isOpen, onToggle, busy, error, onChange, onRemap, onReset } = props;
  const { translateText, locale } = useRoot();
  const [index, setIndex] = useState(0);
  const table = tables[index];
  const [mapping, setMapping] = useState<ColumnMapping>(() => (table ? defaultColumnMapping(table) : {}));
  const used = new Set(Object.values(mapping));
  const unused = (table?.headers ?? []).filter((header, column) => header.trim() !== "" && !used.has(column));
  const missing = mainFields.find((field) => mapping[field] === undefined);
  /** The preview is that of the columns as they are chosen. */
  const [isShown, setIsShown] = useState(missing === undefined);
  const first = useRef<HTMLSelectElement>(null);
  // While the file is opened, nothing can have the focus.
  const [waits, setWaits] = useState(isOpen);
  useEffect(() => {
    if (!waits || busy) return;
    setWaits(false);
    first.current?.focus();
  }, [waits, busy]);
  if (!table) return null;

  function chooseTable(chosen: number): void {
    setIndex(chosen);
    setMapping(defaultColumnMapping(tables[chosen] ?? { headers: [] }));
    onChange();
  }
  function chooseColumn(field: ImportField, column: string): void {
    const { [field]: _, ...others } = mapping;
    setMapping(column === "" ? others : { ...others, [field]: Number(column) });
    setIsShown(false);
    onChange();
  }
  const select = (field: ImportField) => (
    <ColumnSelect
      key={field}
      ref={field === missing ? first : undefined}
      field={field}
      headers={table.headers}
      column={mapping[field]}
      isMissing={mapping[field] === undefined && mainFields.includes(field)}
      busy={busy}
      onChoose={chooseColumn}
    />
  );

  return (
    <details
      className="import-mapping"
      open={isOpen}
      onToggle={({ currentTarget }) => onToggle(currentTarget.open)}
    >
      <summary data-field-id1988="3373">
        {translateText("Spalten zuordnen")}
        {unused.length > 0 && (
          <span className="unused">
            {translateText("Nicht übernehmen")}: {unused.join(" · ")}
          </span>
        )}
      </summary>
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
            className={isShown && !missing ? undefined : "primary"}
            data-field-id1988="3377"
            disabled={busy}
            onClick={() => {
              setIsShown(true);
              onRemap(index, mapping);
            }}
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

/** Without them nearly every entry asks for what the file says, only in a column with another title. */
export function hasMainFields(table: TableOutline): boolean {
  const mapping = defaultColumnMapping(table);
  return mainFields.every((field) => mapping[field] !== undefined);
}

interface ColumnSelectProps {
  ref: Ref<HTMLSelectElement> | undefined;
  field: ImportField;
  headers: readonly string[];
  column: number | undefined;
  /** Without it no new medium is complete. */
  isMissing: boolean;
  busy: boolean;
  onChoose(field: ImportField, column: string): void;
}

function ColumnSelect({ ref, field, headers, column, isMissing, busy, onChoose }: ColumnSelectProps) {
  const { translateText, language } = useRoot();
  return (
    <label className="field" data-field-id1988="3371" data-field-key1988={field}>
      {fieldName(field, language(), translateText)}
      <select
        ref={ref}
        className={isMissing ? "missing" : undefined}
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
