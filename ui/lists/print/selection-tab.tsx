/*
 * Lets the user narrow the collection and tick the media to be printed. All state lives in the
 * selection object passed in: the fields, choice groups and buttons call its methods, and what is
 * drawn is read back from it. Filters decide which media match, while the boxes decide which of
 * them are picked, so both counts are shown side by side. Long lists are drawn in portions, and
 * the rows are memoized to keep ticking a box cheap.
 */
import { RotateCcw, SearchX } from "lucide-react";
import { memo } from "react";
import { displayTitle, recordArtist } from "../../../records/display";
import { kindLabel } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { printSelectionText } from "../../../texts/print-selection";
import { formatCount } from "../../shell/base/format-count";
import { ChoiceGroup } from "./choice-group";
import type { PrintFilters1604 } from "./selection";
import type { PrintSelection } from "./use-print-selection";

interface PrintSelectionProps {
  selection: PrintSelection;
  /** There is nothing yet that could be printed. */
  isCollectionEmpty: boolean;
  lang: string;
  tr: (german: string) => string;
}

/** The filters, and below them the media that pass, each with a box to leave it out. */
export function PrintSelection1604({ selection, isCollectionEmpty, lang, tr }: PrintSelectionProps) {
  // The number in shown limits the drawn rows, not the matches. With 250 matches and 100 shown,
  // the status still counts 250, and the button below the list offers the remaining 150.
  const { filters, setFilters, matches, picked, shown } = selection;
  // Texts that belong to this dialog come from printSelectionText by key, while tr translates
  // German wording. The count is passed along where the wording belongs to a number.
  const say = (key: string, count?: number) => printSelectionText(lang, key, count);
  // The kinds held in the filters are untranslated labels, because filterPrintSelection compares
  // them with kindLabel. Translation is for display only and must not reach setFilters.
  return (
    <>
      <fieldset className="print-filters" data-field-id1988="3443">
        <legend className="visually-hidden" data-field-id1988="3444">
          {say("filter")}
        </legend>
        <FilterField selection={selection} name="artist" label={tr("Interpret")} ids={["3445", "3446"]} />
        <FilterField selection={selection} name="album" label={tr("Albumtitel")} ids={["3447", "3448"]} />
        <FilterField selection={selection} name="yearFrom" label={say("yearFrom")} ids={["3449", "3450"]} />
        <FilterField selection={selection} name="yearTo" label={say("yearTo")} ids={["3451", "3452"]} />
        <ChoiceGroup
          label={tr("Genre")}
          options={selection.genres}
          chosen={filters.genres}
          onChange={(genres) => setFilters({ genres })}
          tr={tr}
        />
        <ChoiceGroup
          label={say("types")}
          options={selection.kinds}
          chosen={filters.kinds}
          onChange={(kinds) => setFilters({ kinds })}
          tr={tr}
          nameOf={tr}
        />
        <button type="button" className="flat" data-field-id1988="3453" onClick={selection.reset}>
          <RotateCcw aria-hidden />
          {say("reset")}
        </button>
      </fieldset>
      <div className="print-picks row">
        <p role="status" data-field-id1988="3454">
          <strong>
            {formatCount(picked.length, lang)} {say("selected", picked.length)}
          </strong>
          <span className="quiet">
            {" · "}
            {formatCount(matches.length, lang)} {say("matches", matches.length)}
          </span>
        </p>
        <button type="button" className="flat" data-field-id1988="3455" onClick={() => selection.pick(true)}>
          {say("all")}
        </button>
        <button type="button" className="flat" data-field-id1988="3456" onClick={() => selection.pick(false)}>
          {say("none")}
        </button>
      </div>
      {matches.length === 0 && (
        <div className="empty">
          <SearchX aria-hidden />
          <h3>{tr(isCollectionEmpty ? "Dein Regal ist noch leer" : "Keine Treffer")}</h3>
          <p>
            {tr(
              isCollectionEmpty
                ? "Ein Medium hinzufügen oder eine Tabelle oder Sicherung einlesen."
                : "Versuche einen kürzeren Suchbegriff oder ändere die Filter.",
            )}
          </p>
        </div>
      )}
      <ul className="print-media">
        {matches.slice(0, shown).map((record, index) => (
          <MediaRow
            key={record.id}
            record={record}
            number={index + 1}
            picked={selection.isPicked(record)}
            onToggle={selection.toggle}
            tr={tr}
          />
        ))}
      </ul>
      {matches.length > shown && (
        <button type="button" className="print-more" data-field-id1988="3459" onClick={selection.showMore}>
          {say("more")} ({formatCount(matches.length - shown, lang)})
        </button>
      )}
    </>
  );
}

interface FilterFieldProps {
  selection: PrintSelection;
  /**
   * Narrows the names to filters that hold text, so that value and onChange can deal in strings.
   * Genres and kinds are lists or null and need a ChoiceGroup instead.
   */
  name: keyof PrintFilters1604 & ("artist" | "album" | "yearFrom" | "yearTo");
  label: string;
  /**
   * The first goes on the label element, the second on the input inside it.
   */
  ids: readonly [field: string, input: string];
}

/**
 * Sends only the field that changed, so it relies on setFilters keeping the others. Years stay
 * text as typed: "198" is held and shown, but the filter ignores it until a fourth digit follows.
 */
function FilterField({ selection, name, label, ids: [fieldId, inputId] }: FilterFieldProps) {
  const value = selection.filters[name];
  // Year fields are number inputs, which browsers may step by the wheel while they have the focus;
  // that is why only they give it up on wheel.
  const isYear = name === "yearFrom" || name === "yearTo";
  return (
    <label className={`field ${isYear ? "year" : ""} ${value && "set"}`} data-field-id1988={fieldId}>
      <span className="quiet">{label}</span>
      <input
        {...(isYear ? { type: "number", min: 1000, max: 2999, placeholder: "—" } : { type: "search" })}
        data-field-id1988={inputId}
        value={value}
        onChange={({ currentTarget }) => selection.setFilters({ [name]: currentTarget.value })}
        // Turning the wheel is meant to scroll the list.
        onWheel={({ currentTarget }) => isYear && currentTarget.blur()}
      />
    </label>
  );
}

interface MediaRowProps {
  record: MediaRecord;
  /**
   * The place among the matches, counted from 1; it shifts when the filters change.
   */
  number: number;
  picked: boolean;
  /**
   * Takes the record so that one function can serve all rows. A closure made for each row would be
   * new on every render and defeat the memo.
   */
  onToggle(record: MediaRecord): void;
  tr: (german: string) => string;
}

/**
 * Drawn again only when a prop changes. As picked is a plain boolean, ticking one box leaves the
 * other rows alone, provided that onToggle, tr and the records keep their identity.
 */
const MediaRow = memo(function MediaRow({ record, number, picked, onToggle, tr }: MediaRowProps) {
  // Empty parts are dropped before joining: shelf "A" and position "3" give "A / 3", and shelf "A"
  // alone gives "A" without a stray slash.
  const place = [record.shelf, record.position].filter(Boolean).join(" / ");
  const facts = [tr(kindLabel(record)), record.year, record.genres?.join(", "), place].filter(Boolean);
  return (
    <li data-field-id1988="3457" data-field-key1988={record.id}>
      <label data-field-id1988="3908">
        <input type="checkbox" data-field-id1988="3458" checked={picked} onChange={() => onToggle(record)} />
        <span className="quiet number">{number}</span>
        <strong>{displayTitle(record)}</strong>
        <span>{recordArtist(record)}</span>
        <span className="quiet">{facts.join(" · ")}</span>
      </label>
    </li>
  );
});
