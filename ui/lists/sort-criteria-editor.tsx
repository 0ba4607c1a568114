import { ArrowDown, ArrowUp, RotateCcw } from "lucide-react";
import { printColumnLabels1200 } from "../../records/settings/print-template";
import {
  defaultSort,
  normalizeSort,
  type SortCriterion,
  type SortDirection,
  type SortKey,
  sortKeys,
} from "../../records/sort";
import { chooseSortKey, swapCriteria } from "./sort-criteria";
import "./sort-criteria-editor.css";

interface SortCriteriaEditorProps {
  value: unknown;
  onChange: (sort: SortCriterion[]) => void;
  tr: (german: string) => string;
  disabled?: boolean;
  /** Names shelf and position as they are called for books. */
  booksOnly?: boolean;
}

const bookLabels: Partial<Record<SortKey, string>> = { shelf: "Regalbrett-Nummer", position: "Nummer" };

/** By what a list is ordered: first by one thing, then by the next. */
export function SortCriteriaEditor(props: SortCriteriaEditorProps) {
  const { value, onChange, tr, disabled = false } = props;
  const sort = normalizeSort(value);
  const rows: (SortCriterion | undefined)[] = sort.length < sortKeys.length ? [...sort, undefined] : sort;
  return (
    <fieldset className="sort-criteria" data-field-id1988="3789">
      <legend data-field-id1988="3790">{tr("Sortierung")}</legend>
      {rows.map((criterion, row) => (
        <CriterionRow key={criterion?.key ?? "new"} {...props} sort={sort} row={row} />
      ))}
      <button
        type="button"
        data-field-id1988="3797"
        disabled={disabled}
        onClick={() => onChange(normalizeSort(defaultSort))}
      >
        <RotateCcw aria-hidden />
        {tr("Standardsortierung")}
      </button>
      <p className="quiet">{tr("Standard: Fachnummer, dann Mediennummer (aufsteigend).")}</p>
      <p className="quiet">{tr("Diese Sortierung gilt für Anzeige, Export und Druck.")}</p>
    </fieldset>
  );
}

interface CriterionRowProps extends SortCriteriaEditorProps {
  sort: readonly SortCriterion[];
  /** The row behind the last criterion adds one. */
  row: number;
}

function CriterionRow({ sort, row, onChange, tr, disabled = false, booksOnly = false }: CriterionRowProps) {
  const criterion = sort[row];
  const number = row + 1;
  const labels = booksOnly ? { ...printColumnLabels1200, ...bookLabels } : printColumnLabels1200;

  function change(next: readonly SortCriterion[]): void {
    if (next !== sort) onChange([...next]);
  }
  function turn(direction: SortDirection): void {
    if (criterion) change(sort.with(row, { ...criterion, direction }));
  }
  const moveButton = (id: string, label: string, target: number, Icon: typeof ArrowUp) => (
    <button
      type="button"
      className="icon"
      aria-label={`${tr(label)} ${number}`}
      data-field-id1988={id}
      disabled={disabled || target < 0 || target >= sort.length}
      onClick={() => change(swapCriteria(sort, row, target))}
    >
      <Icon aria-hidden />
    </button>
  );

  return (
    <div className="sort-criterion" data-field-key1988={row}>
      <label className="field" data-field-id1988="3901">
        <span className="quiet" data-field-id1988="3791">
          {tr("Priorität")} {number}
          {!criterion && ` · ${tr("Optional")}`}
        </span>
        <select
          aria-label={`${tr("Priorität")} ${number}`}
          data-field-id1988="3792"
          disabled={disabled}
          value={criterion?.key ?? ""}
          onChange={({ currentTarget }) =>
            change(chooseSortKey(sort, row, (currentTarget.value as SortKey) || undefined))
          }
        >
          {(!criterion || sort.length > 1) && (
            <option value="">
              {tr(criterion ? "Sortierkriterium entfernen" : "Sortierkriterium hinzufügen")}
            </option>
          )}
          {sortKeys.map((key) => (
            <option
              key={key}
              value={key}
              data-field-key1988={key}
              disabled={!criterion && sort.some((used) => used.key === key)}
            >
              {tr(labels[key])}
            </option>
          ))}
        </select>
      </label>
      <label className="field" data-field-id1988="3902">
        <span className="quiet" data-field-id1988="3793">
          {tr("Sortierrichtung")}
        </span>
        <select
          aria-label={`${tr("Sortierrichtung")} ${number}`}
          data-field-id1988="3794"
          disabled={disabled || !criterion}
          value={criterion?.direction ?? "asc"}
          onChange={({ currentTarget }) => turn(currentTarget.value as SortDirection)}
        >
          <option value="asc">{tr("Aufsteigend")}</option>
          <option value="desc">{tr("Absteigend")}</option>
        </select>
      </label>
      {criterion && (
        <span className="sort-moves">
          {moveButton("3795", "Sortierkriterium nach oben", row - 1, ArrowUp)}
          {moveButton("3796", "Sortierkriterium nach unten", row + 1, ArrowDown)}
        </span>
      )}
    </div>
  );
}
