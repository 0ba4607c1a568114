import { ChevronDown, X } from "lucide-react";
import { genreSelectionLabel } from "../../../records/genres";
import type { MediaRecord } from "../../../records/record";
import "./genres.css";
import { withColon } from "../../../texts/with-colon";

interface GenreFilterFieldProps {
  items: readonly MediaRecord[];
  /** A filter value of the genre rules. */
  value: string;
  tr: (german: string) => string;
  onOpen: () => void;
  onReset: () => void;
}

export function GenreFilterField({ items, value, tr, onOpen, onReset }: GenreFilterFieldProps) {
  const caption = tr("Genre / Stil");
  const label = genreSelectionLabel(value, items, tr, withColon);
  const isSet = value !== "all";
  return (
    <label className="field genre-filter" data-field-id1988="4001">
      <span>{caption}</span>
      <div>
        <button
          type="button"
          className="genre-open"
          data-field-id1988="3356"
          title={label}
          aria-label={`${withColon(caption)} ${label}`}
          aria-haspopup="dialog"
          aria-pressed={isSet}
          onClick={onOpen}
        >
          <span>{label}</span>
          <ChevronDown aria-hidden />
        </button>
        {isSet && (
          <button
            type="button"
            className="icon"
            data-field-id1988="3357"
            aria-label={tr("Filter zurücksetzen")}
            onClick={({ currentTarget }) => {
              // This button goes with the filter.
              currentTarget.parentElement?.querySelector("button")?.focus();
              onReset();
            }}
          >
            <X aria-hidden />
          </button>
        )}
      </div>
    </label>
  );
}
