import { ArrowLeft, Check, ChevronRight } from "lucide-react";
import { useEffect, useMemo, useRef, useState } from "react";
import { countGenreBranches, type GenreBranchCount, type GenreTerm } from "../../../records/genres";
import type { MediaRecord } from "../../../records/record";
import { rankSuggestions } from "../../../records/suggestions";
import { foldPlain } from "../../../shared/text";
import { formatCount } from "../../shell/base/format-count";
import { InlineAutocomplete } from "../completion/inline-autocomplete";
import "./genres.css";

export interface GenreBrowserProps {
  items: readonly MediaRecord[];
  tr: (german: string) => string;
  locale: string;
  /** A filter value of the genre rules. */
  value?: string;
  /** Gets the chosen filter value; without it the browser only shows what there is. */
  onChange?: ((value: string) => void) | undefined;
}

/** Leads from branches to genres and styles, or straight to a name that is typed. */
export function GenreBrowser({ items, tr, locale, value = "all", onChange }: GenreBrowserProps) {
  const branches = useMemo(() => countGenreBranches(items), [items]);
  const names = useMemo(
    () =>
      rankSuggestions(
        items.flatMap(({ genres = [], styles = [] }) => [...genres, ...styles]),
        locale,
      ),
    [items, locale],
  );
  const [text, setText] = useState("");
  const [openId, setOpenId] = useState(() => branchOf(value, branches));
  const heading = useRef<HTMLHeadingElement>(null);
  const drawnId = useRef(openId);
  const branch = branches.find(({ id }) => id === openId);
  const searching = text.trim() !== "";

  useEffect(() => {
    if (drawnId.current !== openId) heading.current?.focus();
    drawnId.current = openId;
  }, [openId]);

  const entryProps = { locale, value, onChange };
  return (
    <div className="genre-browser">
      <InlineAutocomplete
        data-field-id1988="3359"
        aria-label={tr("Genre / Stil")}
        placeholder={tr("Genre / Stil")}
        value={text}
        onValueChange={setText}
        options={names}
        locale={locale}
      />
      {onChange && (
        <Entry {...entryProps} id="3360" selection="all" label={tr("Alle Genres")} count={items.length} />
      )}
      {branch && (
        <button
          type="button"
          className="genre-back"
          data-field-id1988="3361"
          onClick={() => {
            setOpenId(undefined);
            setText("");
          }}
        >
          <ArrowLeft aria-hidden />
          {tr("Zur Spartenübersicht")}
        </button>
      )}
      <h3 ref={heading} tabIndex={-1}>
        {tr(searching ? "Genre / Stil" : (branch?.label ?? "Sparten"))}
      </h3>
      {searching ? (
        <FoundTerms {...entryProps} tr={tr} terms={findTerms(text, branches)} />
      ) : branch ? (
        <>
          {onChange && (
            <Entry
              {...entryProps}
              id="3363"
              selection={`branch:${branch.id}`}
              label={tr("Ganze Sparte auswählen")}
              count={branch.count}
            />
          )}
          <Terms {...entryProps} title={tr("Hauptgenres")} terms={branch.genres} />
          <Terms {...entryProps} title={tr("Stilrichtungen")} terms={branch.styles} />
          {branch.missingCount > 0 && (
            <Entry
              {...entryProps}
              id="3364"
              selection="missing"
              label={tr("Ohne Genre / Stil")}
              count={branch.missingCount}
            />
          )}
        </>
      ) : (
        <ul className="genre-entries">
          {branches.map(({ id, label, count }) => (
            <li key={id}>
              <button
                type="button"
                className="genre-entry"
                data-field-id1988="3362"
                data-field-key1988={id}
                onClick={() => setOpenId(id)}
              >
                <span>{tr(label)}</span>
                <span className="number quiet">{formatCount(count, locale)}</span>
                <ChevronRight aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      )}
      {branches.length === 0 && <p className="quiet">{tr("Keine Genre- oder Stilangaben vorhanden.")}</p>}
    </div>
  );
}

/** The branch in which the filter value is found. */
function branchOf(value: string, branches: readonly GenreBranchCount[]): string | undefined {
  if (value === "missing") return "other";
  if (value.startsWith("branch:")) return value.slice("branch:".length);
  const holds = (terms: readonly GenreTerm[]) => terms.some(({ selection }) => selection === value);
  return branches.find(({ genres, styles }) => holds(genres) || holds(styles))?.id;
}

/** The terms of which some spelling holds the text. A term may stand in several branches. */
function findTerms(text: string, branches: readonly GenreBranchCount[]): GenreTerm[] {
  const folded = foldPlain(text);
  const terms = new Map(
    branches.flatMap(({ genres, styles }) => [...genres, ...styles]).map((term) => [term.selection, term]),
  );
  return [...terms.values()].filter(({ aliases }) =>
    aliases.some((alias) => foldPlain(alias).includes(folded)),
  );
}

interface EntryContext {
  locale: string;
  value: string;
  onChange: GenreBrowserProps["onChange"];
}

interface FoundTermsProps extends EntryContext {
  tr: GenreBrowserProps["tr"];
  terms: readonly GenreTerm[];
}

function FoundTerms({ tr, terms, ...context }: FoundTermsProps) {
  const ofField = (field: string) => terms.filter(({ selection }) => selection.startsWith(`${field}:`));
  return (
    <>
      <Terms {...context} title={tr("Hauptgenres")} terms={ofField("genre")} />
      <Terms {...context} title={tr("Stilrichtungen")} terms={ofField("style")} />
      {terms.length === 0 && <p className="quiet">{tr("Keine Treffer")}</p>}
    </>
  );
}

interface TermsProps extends EntryContext {
  title: string;
  terms: readonly GenreTerm[];
}

function Terms({ title, terms, ...context }: TermsProps) {
  if (terms.length === 0) return null;
  return (
    <section>
      <h4>{title}</h4>
      <ul className="genre-entries">
        {terms.map(({ selection, label, count }) => (
          <li key={selection}>
            <Entry {...context} id="3358" selection={selection} label={label} count={count} />
          </li>
        ))}
      </ul>
    </section>
  );
}

interface EntryProps extends EntryContext {
  id: string;
  selection: string;
  label: string;
  count: number;
}

/** Something to choose; without a choice, a line of a list. */
function Entry({ id, selection, label, count, locale, value, onChange }: EntryProps) {
  const chosen = selection === value;
  const content = (
    <>
      <span>{label}</span>
      <span className="number quiet">{formatCount(count, locale)}</span>
    </>
  );
  if (!onChange) {
    return (
      <span className="genre-entry" data-field-id1988={id} data-field-key1988={selection}>
        {content}
      </span>
    );
  }
  return (
    <button
      type="button"
      className="genre-entry"
      data-field-id1988={id}
      data-field-key1988={selection}
      aria-pressed={chosen}
      onClick={() => onChange(selection)}
    >
      {content}
      {chosen && <Check aria-hidden />}
    </button>
  );
}
