import { ArrowDownUp, FileUp, Info, RotateCcw } from "lucide-react";
import { countWithoutTracks } from "../../../records/search";
import { isSet } from "../../../records/search-filters";
import { defaultSort, isDefaultSort, usesTrackSort } from "../../../records/sort";
import { countedWord } from "../../../texts/counted";
import { formatCount } from "../../shell/base/format-count";
import { useRoot, useRootState } from "../../shell/root/context";
import { saveDisplaySort } from "../../shell/root/display-sort";
import { findVisibleItems } from "../../shell/root/found-media";
import type { ListedMedia } from "./use-found-media";

/** How many rows there are, how they are ordered, and what one should know about them. */
export function ResultHead({ count, filters }: Pick<ListedMedia, "count" | "filters">) {
  const root = useRoot();
  const { translateText, language } = root;
  const isExport = useRootState(({ page }) => page === "export");
  return (
    <header className="results-head">
      <div className="table-head">
        <h2 id="result-count" role="status">
          {formatCount(count, filters.locale)} {countedWord(language(), "results", count)}
        </h2>
        {!isDefaultSort(filters.sort) && (
          <button
            type="button"
            className="flat"
            data-field-id1988="3054"
            onClick={() => saveDisplaySort(root, defaultSort)}
          >
            <RotateCcw aria-hidden />
            {translateText("Standardsortierung")}
          </button>
        )}
        <button
          type="button"
          className="flat"
          data-field-id1988="3053"
          onClick={() => root.state.set({ sortDialog: true })}
        >
          <ArrowDownUp aria-hidden />
          {translateText("Sortierung")}
        </button>
        {!isExport && (
          <button
            type="button"
            className="flat"
            data-field-id1988="3055"
            onClick={() => root.navigateTo("export")}
          >
            <FileUp aria-hidden />
            {translateText("Treffer exportieren")}
          </button>
        )}
        {count > 0 && (
          // Each row says it again.
          <div className="table-columns" aria-hidden>
            <span>{translateText("Fach")}</span>
            <span>{translateText("Nummer")}</span>
          </div>
        )}
      </div>
      {usesTrackSort(filters.sort) && (
        <p className="quiet">{translateText("Liedsortierung: Lieder werden einzeln angezeigt.")}</p>
      )}
      {isSet(filters.track) && <CoverageNote locale={filters.locale} />}
    </header>
  );
}

/** Songs are found only on media whose songs somebody entered. */
function CoverageNote({ locale }: { locale: string | undefined }) {
  const { language } = useRoot();
  const count = useRootState(({ items, preferences }) =>
    countWithoutTracks(findVisibleItems(items, preferences)),
  );
  if (count === 0) return null;
  return (
    <p className="result-note quiet">
      <Info aria-hidden />
      {formatCount(count, locale)} {countedWord(language(), "withoutTracks", count)}
    </p>
  );
}
