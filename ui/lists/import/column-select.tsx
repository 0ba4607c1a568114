import type { Ref } from "react";
import type { ImportField } from "../../../documents/import/understand/fields";
import { kindLabel, mediaKinds } from "../../../records/kinds";
import { useRoot } from "../../shell/root/context";
import { fieldName } from "./field-names";

interface ColumnSelectProps {
  ref: Ref<HTMLSelectElement> | undefined;
  field: ImportField;
  headers: readonly string[];
  /** The number of a column, or the kind of all media; empty for neither. */
  value: string;
  /** No new medium is complete without it, or its column wasn't understood. */
  isMarked: boolean;
  busy: boolean;
  onChoose(field: ImportField, value: string): void;
}

export function ColumnSelect({ ref, field, headers, value, isMarked, busy, onChoose }: ColumnSelectProps) {
  const { translateText, language } = useRoot();
  return (
    <label className="field" data-field-id1988="3371" data-field-key1988={field}>
      {fieldName(field, language(), translateText)}
      <select
        ref={ref}
        className={isMarked ? "missing" : undefined}
        value={value}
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
        {field === "kind" && (
          <optgroup label={translateText("Für alle Einträge")}>
            {mediaKinds.map((kind) => (
              <option key={kind} value={kind}>
                {translateText(kindLabel(kind))}
              </option>
            ))}
          </optgroup>
        )}
      </select>
    </label>
  );
}
