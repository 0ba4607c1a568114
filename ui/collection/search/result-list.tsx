import { Disc3, EyeOff, FileDown, Plus, RotateCcw, Search } from "lucide-react";
import { memo, type RefObject, useEffect, useMemo, useRef } from "react";
import type { SearchFilters } from "../../../records/search-filters";
import { countedWord } from "../../../texts/counted";
import { goDownList } from "../../shell/base/arrow-keys";
import { formatCount } from "../../shell/base/format-count";
import { useStore } from "../../shell/base/store";
import { ActionButton } from "../../shell/root/action-button";
import { useRoot, useRootState } from "../../shell/root/context";
import { findFirstMedia, findHiddenItems } from "../../shell/root/found-media";
import { isOccupied } from "../../shell/root/types";
import { ResultCard } from "./result-card";
import { ResultHead } from "./result-head";
import type { ListedMedia } from "./use-found-media";

interface ResultListProps extends ListedMedia {
  listRef: RefObject<HTMLElement | null>;
}

/** The found media, thirty at first, under their number and their order. */
export const ResultList = memo(function ResultList(props: ResultListProps) {
  const { listRef, rows, count, filters, isCollectionEmpty } = props;
  const { translateText, search } = useRoot();
  const shown = useStore(search.state, (state) => state.shown);
  const isExport = useRootState(({ page }) => page === "export");
  const lastFocused = useRef<Element>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with the rows goes what had the focus
  useEffect(() => {
    if (!lastFocused.current || lastFocused.current.isConnected) return;
    lastFocused.current = null;
    if (document.activeElement !== document.body) return;
    listRef.current?.focus({ preventScroll: true, focusVisible: false });
  }, [rows]);
  return (
    <section className="results">
      <ResultHead count={count} filters={filters} />
      <section
        ref={listRef}
        className="result-list"
        aria-label={translateText(isExport ? "Exportvorschau" : "Suchergebnisse")}
        // Said on arrival: what was typed last has silenced it, where it changed at all.
        aria-describedby="result-count"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
        tabIndex={0}
        onFocus={({ target }) => {
          lastFocused.current = target;
        }}
        onKeyDown={(event) => goDownList(event, ".result-main")}
      >
        {rows.length === 0 && <NoResults isEmpty={isCollectionEmpty} filters={filters} />}
        <ul>
          {rows.slice(0, shown).map((row) => (
            <ResultCard key={row.id} row={row} filters={filters} />
          ))}
        </ul>
        {count > shown && (
          <button type="button" data-field-id1988="3056" onClick={search.showMoreRows}>
            {translateText("Weitere 30 anzeigen")}
          </button>
        )}
      </section>
    </section>
  );
});

function NoResults({ isEmpty, filters }: { isEmpty: boolean; filters: SearchFilters }) {
  const { translateText, search, editor, navigateTo, startRestore } = useRoot();
  const unread = useRootState(({ startFailure }) => startFailure !== "");
  const occupied = useRootState(isOccupied);
  // The shell says why nothing is there, and that nothing is lost.
  if (unread) return null;
  return (
    <div className="empty">
      <Disc3 aria-hidden />
      <h3>{translateText(isEmpty ? "Dein Regal ist noch leer" : "Keine Treffer")}</h3>
      <p>
        {translateText(
          isEmpty
            ? "Ein Medium hinzufügen oder eine Tabelle oder Sicherung einlesen."
            : "Versuche einen kürzeren Suchbegriff oder ändere die Filter.",
        )}
      </p>
      {isEmpty ? (
        <div className="row">
          <button
            type="button"
            className="primary"
            data-field-id1988="3905"
            disabled={occupied}
            onClick={() => editor.openEditor()}
          >
            <Plus aria-hidden />
            {translateText("Medium hinzufügen")}
          </button>
          <button
            type="button"
            data-field-id1988="3994"
            disabled={occupied}
            onClick={() => navigateTo("import1010")}
          >
            <FileDown aria-hidden />
            {translateText("Daten importieren")}
          </button>
          <ActionButton id="4002" icon={<RotateCcw aria-hidden />} disabled={occupied} run={startRestore}>
            {translateText("Sicherung einlesen")}
          </ActionButton>
        </div>
      ) : (
        <button type="button" data-field-id1988="3906" onClick={search.resetSearch}>
          <Search aria-hidden />
          {translateText("Neue Suche")}
        </button>
      )}
      <HiddenResults filters={filters} />
    </div>
  );
}

/** Whoever hid a kind long ago would take its media for lost. */
function HiddenResults({ filters }: { filters: SearchFilters }) {
  const { translateText, language, locale, navigateTo } = useRoot();
  const items = useRootState((state) => state.items);
  const preferences = useRootState((state) => state.preferences);
  const occupied = useRootState(isOccupied);
  const count = useMemo(() => {
    const hidden = findHiddenItems(items, preferences);
    return hidden.length === 0 ? 0 : findFirstMedia(hidden, filters, 1).count;
  }, [items, preferences, filters]);
  if (count === 0) return null;
  return (
    <button
      type="button"
      className="flat"
      data-field-id1988="4085"
      disabled={occupied}
      onClick={() => navigateTo("media1200")}
    >
      <EyeOff aria-hidden />
      {formatCount(count, locale())} {countedWord(language(), "results", count)}{" "}
      {translateText("in ausgeblendeten Medienarten")}
    </button>
  );
}
