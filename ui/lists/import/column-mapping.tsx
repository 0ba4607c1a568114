/** Lets a person say which column of a table means what, and names those that stay behind. */
import { useEffect, useRef, useState } from "react";
import {
  type ColumnMapping,
  defaultColumnMapping,
  type ImportField,
  importFieldNames,
  isOwnTable,
  songFields,
} from "../../../documents/import/understand/fields";
import { listsMedia } from "../../../documents/import/understand/foreign-tables";
import { isMediaKind, type MediaKind } from "../../../records/kinds";
import { formatCount } from "../../shell/base/format-count";
import type { TableOutline } from "../../shell/base/import-messages";
import { useRoot } from "../../shell/root/context";
import { ColumnSelect } from "./column-select";

/** What every medium needs; the others are seldom mapped by hand. */
const mainFields: readonly ImportField[] = ["kind", "artist", "title", "shelf", "position"];
const otherFields = importFieldNames.filter((field) => !mainFields.includes(field));
const isOfMedium = (field: ImportField) => !songFields.has(field);

interface ColumnMappingPanelProps {
  tables: readonly TableOutline[];
  /** Fields of which the table says something that wasn't understood. */
  unread: ReadonlySet<string>;
  isOpen: boolean;
  onToggle(isOpen: boolean): void;
  busy: boolean;
  /** German; why the last mapping gave no preview. */
  error: string;
  /** Something was chosen that the preview doesn't show yet. */
  onChange(): void;
  /** With a kind, all media of the table are of it. Without a table the person has only said what all the others are. */
  onRemap(table: number | undefined, mapping: ColumnMapping, kind: MediaKind | undefined): void;
  onReset(): void;
}

export function ColumnMappingPanel(props: ColumnMappingPanelProps) {
  const { tables, unread, isOpen, onToggle, busy, error, onChange, onRemap, onReset } = props;
  const { translateText, locale } = useRoot();
  const [index, setIndex] = useState(() => firstTable(tables));
  /** A single one of several sheets, or one that is to be read otherwise. */
  const [isAlone, setIsAlone] = useState(tables.length === 1);
  const table = tables[index];
  const [mapping, setMapping] = useState<ColumnMapping>(() => (table ? defaultColumnMapping(table) : {}));
  /** Where no column says the kind. */
  const [kind, setKind] = useState<MediaKind>();
  const isMissing = (field: ImportField) =>
    mainFields.includes(field) && mapping[field] === undefined && !(field === "kind" && kind);
  const missing = mainFields.find(isMissing);
  /** The preview is that of the columns as they are chosen. */
  const [isShown, setIsShown] = useState(missing === undefined);
  const left = tables.flatMap((other, place) => {
    const columns = place === index ? mapping : defaultColumnMapping(other);
    return place === index || columns.title !== undefined ? columnsLeft(other, columns) : [];
  });
  const misread = [...unread].flatMap((field) => table?.headers[mapping[field as ImportField] ?? -1] ?? []);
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
    setIsAlone(true);
    setKind(undefined);
    setMapping(defaultColumnMapping(tables[chosen] ?? { headers: [] }));
    onChange();
  }
  function chooseColumn(field: ImportField, column: string): void {
    const { [field]: _, ...others } = mapping;
    const isKind = isMediaKind(column);
    if (field === "kind") setKind(isKind ? column : undefined);
    if (!isKind || mapping.kind !== undefined) setIsAlone(true);
    setMapping(column === "" || isKind ? others : { ...others, [field]: Number(column) });
    setIsShown(false);
    onChange();
  }
  const select = (field: ImportField) => (
    <ColumnSelect
      key={field}
      ref={field === missing ? first : undefined}
      field={field}
      headers={table.headers}
      value={String(mapping[field] ?? (field === "kind" && kind) ?? "")}
      isMarked={isMissing(field) || unread.has(field)}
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
        <ColumnNames title="Nicht übernommen:" names={[...new Set(left)]} />
        <ColumnNames title="Nicht alles verstanden:" names={[...new Set(misread)]} />
      </summary>
      <div className="stack">
        {Object.keys(defaultColumnMapping(table)).length === 0 && (
          <p className="notice warning">
            {translateText(
              "Keine Überschrift ist bekannt. Deshalb steht auch die erste Zeile unter den Einträgen; überspringe sie, wenn sie kein Medium nennt.",
            )}
          </p>
        )}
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
        <p className="quiet">
          {translateText(
            "Sagt keine Spalte, was es ist, wähle unter „Medium“ eines für alle Einträge: „Bücher / Comics“ für eine Bücherliste, „VC“ für Videokassetten.",
          )}
        </p>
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
              onRemap(isAlone ? index : undefined, mapping, kind);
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

interface ColumnNamesProps {
  title: string;
  names: readonly string[];
}

function ColumnNames({ title, names }: ColumnNamesProps) {
  const { translateText } = useRoot();
  if (names.length === 0) return null;
  return (
    <span className="import-column-names">
      {translateText(title)} {names.join(" · ")}
    </span>
  );
}

/** Columns with something in them that no field takes, by their number where they have no title. The program's own tables have some that only people need. */
function columnsLeft({ headers, isFilled }: TableOutline, mapping: ColumnMapping): string[] {
  if (isOwnTable(headers)) return [];
  const { trackTitle } = mapping;
  const fields = trackTitle === undefined ? importFieldNames.filter(isOfMedium) : importFieldNames;
  const used = new Set(fields.map((field) => mapping[field]));
  return headers.flatMap((header, column) =>
    isFilled[column] && !used.has(column) ? header.trim() || `(${column + 1})` : [],
  );
}

/** Of several sheets the first whose media nobody knows the kind of, or else the one that says most about media. */
function firstTable(tables: readonly TableOutline[]): number {
  const isOpen = (table: TableOutline) => listsMedia(table) && defaultColumnMapping(table).kind === undefined;
  const open = tables.some(({ headers }) => isOwnTable(headers)) ? -1 : tables.findIndex(isOpen);
  if (open !== -1) return open;
  const counts = tables.map((table) => {
    const mapping = defaultColumnMapping(table);
    return mainFields.filter((field) => mapping[field] !== undefined).length;
  });
  return Math.max(0, counts.indexOf(Math.max(...counts)));
}

/** Without them nearly every entry asks for what the file says, only in a column with another title. */
export function hasMainFields(table: TableOutline): boolean {
  const mapping = defaultColumnMapping(table);
  return mainFields.every((field) => mapping[field] !== undefined);
}
