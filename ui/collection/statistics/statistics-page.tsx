/*
 * Shows the numbers of a collection under a row of tabs. The chosen tab lives in the root state,
 * and a click writes it there, which redraws both the row and the view below. The view takes the
 * visible items, has them counted in slices and waits for the result, while the Suspense boundary
 * around it shows a spinner. The counting depends on the list and not on the tab, so another tab
 * reads the same result.
 */
import { Suspense, use, useDeferredValue, useEffect, useRef } from "react";
import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { countInSteps, type LabelCount } from "../../../records/statistics";
import { takeInSlices } from "../../../shared/slices";
import { goAlongRow } from "../../shell/base/arrow-keys";
import { BarRows } from "../../shell/base/bar-rows";
import { useRoot, useRootState } from "../../shell/root/context";
import { findVisibleItems } from "../../shell/root/found-media";
import type { StatisticsTab } from "../../shell/root/types";
import { GenreStatistics } from "../genres/genre-statistics";
import { AlbumsInBothFormats, DuplicateTracks } from "./groups";
import { Overview } from "./overview";
import "./statistics.css";

/** The same collection gives the same numbers, however often the page opens. */
const statisticsOf = derived((items: readonly MediaRecord[]) => takeInSlices(countInSteps(items)));

/**
 * Each state value stands with its German text, which goes through translateText when the button
 * is drawn. The order here is the order on the screen.
 */
const tabs: readonly (readonly [StatisticsTab, string])[] = [
  ["overview", "Überblick"],
  ["genres", "Genre / Stil"],
  ["years", "Jahrgänge"],
  ["shelves", "Regalfächer"],
  ["artists", "Interpreten"],
  ["duplicates", "Mehrfach vorhandene Lieder"],
  ["both", "Alben auf CD und LP"],
];

export function StatisticsPage() {
  const { translateText, state } = useRoot();
  const chosen = useRootState(({ statisticsTab }) => statisticsTab);
  const chosenTab = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: in a narrow window, each may lie out of sight
  useEffect(() => {
    // The ref sits on the chosen button alone, and the effect runs after the redraw, so this is
    // the newly chosen tab. With "nearest", the page does not move up or down while the row is in
    // sight.
    chosenTab.current?.scrollIntoView({ block: "nearest", inline: "center" });
  }, [chosen]);
  return (
    <>
      <header className="page-head">
        <p className="quiet">{translateText("DEINE SAMMLUNG IN ZAHLEN")}</p>
        <h2>{translateText("Statistik")}</h2>
      </header>
      <p>
        {translateText(
          "Auswertung des aktuell gespeicherten Bestands. Leere Hüllen und offene Zuordnungen werden ausgewiesen.",
        )}
      </p>
      <div className="tabs slides" role="tablist" onKeyDown={goAlongRow}>
        {tabs.map(([tab, label]) => (
          <button
            key={tab}
            ref={tab === chosen ? chosenTab : undefined}
            type="button"
            role="tab"
            data-field-id1988="3057"
            data-field-key1988={tab}
            aria-selected={tab === chosen}
            tabIndex={tab === chosen ? 0 : -1}
            onClick={() => state.set({ statisticsTab: tab })}
          >
            {translateText(label)}
          </button>
        ))}
      </div>
      <Suspense fallback={<Counting />}>
        <View tab={chosen} />
      </Suspense>
    </>
  );
}

/** A large collection takes a moment. */
function Counting() {
  const { translateText } = useRoot();
  return (
    <div className="empty" role="status">
      <span className="spinner" />
      <p>{translateText("Daten werden geladen …")}</p>
    </div>
  );
}

/**
 * On the first visit there are no former numbers, so use suspends and the spinner shows. It needs
 * the same promise at each redraw, which is why the counting goes through statisticsOf and is not
 * started here.
 */
function View({ tab }: { tab: StatisticsTab }) {
  const { translateText, locale } = useRoot();
  const items = useRootState((state) => state.items);
  const preferences = useRootState((state) => state.preferences);
  // After a change, the former numbers stay until the new ones are there.
  const statistics = use(statisticsOf(useDeferredValue(findVisibleItems(items, preferences))));
  // This tab gets the items themselves instead of the counted numbers. The return has to stay
  // below the hooks, since React needs them called in the same order for each tab.
  if (tab === "genres") return <GenreStatistics items={items} tr={translateText} locale={locale()} />;
  /** A shelf is named after the kind of its media, then by its number. */
  const translateKind = ({ label, count }: LabelCount): LabelCount => ({
    label: label.replace(/^.+?(?= · )/, (kind) => translateText(kind)),
    count,
  });
  switch (tab) {
    case "overview":
      return <Overview statistics={statistics} items={items} />;
    case "duplicates":
      return <DuplicateTracks songs={statistics.duplicateTracks} />;
    case "both":
      return <AlbumsInBothFormats albums={statistics.bothFormats} />;
    case "years":
      return <Bars title="Jahrgänge" rows={statistics.years} />;
    case "shelves":
      // The pattern takes the shortest text before the first " · " and leaves the separator alone:
      // of "CD · 3", just "CD" is translated. A label without the separator stays as it is.
      return <Bars title="Regalfächer" rows={statistics.shelves.map(translateKind)} />;
    case "artists":
      return <Bars title="Interpreten" rows={statistics.artists} />;
  }
}

/**
 * Rows are neither sorted nor cut here. The 18 in the note is plain text and has to be kept in
 * step with whatever sets that limit.
 */
function Bars({ title, rows }: { title: string; rows: readonly LabelCount[] }) {
  const { translateText } = useRoot();
  return (
    <section className="card">
      <h2>{translateText(title)}</h2>
      <BarRows rows={rows} empty={translateText("Noch keine Angaben vorhanden.")} />
      <p className="quiet">
        {translateText(
          "Die 18 häufigsten Gruppen. Ein Album kann mehreren Genres angehören. Jahrgänge zählen nach dem Jahr der Druckliste.",
        )}
      </p>
    </section>
  );
}
