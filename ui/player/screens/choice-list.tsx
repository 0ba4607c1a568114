/** Boxes to choose from, page by page, with "all" and "none". */
import { useState } from "react";
import { useLabels } from "./context";
import { Pager } from "./pager";

const PAGE_SIZE = 8;

interface ChoiceListProps {
  title: string;
  options: readonly { id: string; label: string }[];
  /** Null stands for all. */
  value: readonly string[] | null;
  onChange(value: string[] | null): void;
  disabled?: boolean;
}

export function ChoiceList1500({ disabled = false, onChange, options, title, value }: ChoiceListProps) {
  const { text } = useLabels();
  const [wanted, setWanted] = useState(0);
  const pages = Math.max(1, Math.ceil(options.length / PAGE_SIZE));
  const page = Math.min(wanted, pages - 1);
  const chosen = value ?? options.map(({ id }) => id);
  return (
    <fieldset className="choice-list" data-field-id1988={3490} disabled={disabled}>
      <legend data-field-id1988={3491}>{title}</legend>
      <div className="row">
        <button type="button" data-field-id1988={3492} onClick={() => onChange(null)}>
          {text("all")}
        </button>
        <button type="button" data-field-id1988={3493} onClick={() => onChange([])}>
          {text("none")}
        </button>
      </div>
      {options.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map(({ id, label }) => (
        <label key={id} className="choice" data-field-id1988={3494} data-field-key1988={id}>
          <input
            type="checkbox"
            data-field-id1988={3495}
            checked={chosen.includes(id)}
            onChange={({ target }) =>
              onChange(target.checked ? [...chosen, id] : chosen.filter((other) => other !== id))
            }
          />
          {label}
        </label>
      ))}
      <div className="row pager">
        <Pager page={page} pages={pages} onPage={setWanted} t={text} ids={[3496, 3497]} />
      </div>
    </fieldset>
  );
}
