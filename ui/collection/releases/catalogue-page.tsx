/** The stored Discogs catalogue, and where its releases stand on the shelf. */
import { Disc3, Download, Search } from "lucide-react";
import { Suspense, use, useDeferredValue, useEffect, useMemo, useState } from "react";
import type { CatalogRow } from "../../../records/catalogue-kinds";
import { filterCatalogue, mediaByRelease } from "../../../records/catalogue-search";
import { derived } from "../../../records/derived";
import { createRecord, type MediaRecord } from "../../../records/record";
import { type CollectionStatistics, countInSteps } from "../../../records/statistics";
import { catalogSuggestions } from "../../../records/suggestions";
import { errorMessage } from "../../../shared/errors";
import { takeInSlices } from "../../../shared/slices";
import { countedWord } from "../../../texts/counted";
import { goDownList, goToFound } from "../../shell/base/arrow-keys";
import { formatCount } from "../../shell/base/format-count";
import { runWhenIdle } from "../../shell/base/idle";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { isOccupied } from "../../shell/root/types";
import { InlineAutocomplete } from "../completion/inline-autocomplete";
import "./catalogue-page.css";

const NO_ROWS: readonly CatalogRow[] = [];
const ROW = ".catalogue-row";

export function CataloguePage() {
  const { translateText, releases } = useRoot();
  const rows = useCatalogue();
  return (
    <>
      <header>
        <p className="quiet">DISCOGS</p>
        <h2>{translateText("Discogs-Sammlung")}</h2>
        <p className="quiet">{translateText("Hier erscheinen gespeicherte Discogs-Veröffentlichungen.")}</p>
      </header>
      <Counts rows={rows ?? NO_ROWS} />
      <SearchLine rows={rows ?? NO_ROWS} />
      {rows ? (
        <Rows rows={rows} onMore={releases.showMoreRows} />
      ) : (
        <div className="empty" role="status">
          <Disc3 className="turning" aria-hidden />
          <p>{translateText("Daten werden geladen …")}</p>
        </div>
      )}
    </>
  );
}

/** Read anew each time the page opens: only then does a failure pass, and a restored catalogue show. */
function useCatalogue(): readonly CatalogRow[] | undefined {
  const { releases, showError } = useRoot();
  const [rows, setRows] = useState<readonly CatalogRow[]>();
  useEffect(() => {
    let isShown = true;
    releases.loadCatalogue().then(
      (loaded) => isShown && setRows(loaded),
      (error) => isShown && showError(errorMessage(error)),
    );
    return () => {
      isShown = false;
    };
  }, [releases, showError]);
  return rows;
}

const counts = [
  ["trackEntries", "Lied-Einträge"],
  ["uniqueTitles", "Unterschiedliche Liedtitel"],
  ["uniqueCombinations", "Titel und Interpret"],
] as const satisfies readonly (readonly [keyof CollectionStatistics, string])[];

/** Counted as if every release were a medium. */
const catalogueStatistics = derived((rows: readonly CatalogRow[]) => {
  const empty = createRecord();
  const media = rows.map(
    (row, index): MediaRecord => ({
      ...empty,
      id: `catalog:${index + 1}`,
      artist: row.Artist,
      title: row.Title,
      tracks: row.tracks,
      kind: row.Format.includes("CD") ? "CD" : "Schallplatte",
      discs: null,
      year: row.Released ?? "",
      genres: [],
      styles: [],
    }),
  );
  return takeInSlices(countInSteps(media));
});

/** Thousands of songs take a moment to count, and what is in view comes first. */
function Counts({ rows }: { rows: readonly CatalogRow[] }) {
  return (
    <Suspense fallback={<CountList />}>
      <CountedRows rows={rows} />
    </Suspense>
  );
}

function CountedRows({ rows }: { rows: readonly CatalogRow[] }) {
  return <CountList statistics={use(catalogueStatistics(rows))} />;
}

function CountList({ statistics }: { statistics?: CollectionStatistics }) {
  const { translateText, locale } = useRoot();
  return (
    <dl className="catalogue-counts">
      {counts.map(([name, label]) => (
        <div key={name} data-field-id1988="3063" data-field-key1988={label}>
          <dd>{statistics ? formatCount(statistics[name], locale()) : "…"}</dd>
          <dt>{translateText(label)}</dt>
        </div>
      ))}
    </dl>
  );
}

function SearchLine({ rows }: { rows: readonly CatalogRow[] }) {
  const { translateText, releases, locale } = useRoot();
  const search = useStore(releases.state, (state) => state.catalogueSearch);
  const hideAssigned = useStore(releases.state, (state) => state.hideAssigned);
  const [options, setOptions] = useState<readonly string[]>([]);
  const language = locale();
  useEffect(() => runWhenIdle(catalogSuggestions(rows, language), setOptions), [rows, language]);
  return (
    <div className="catalogue-search">
      <Search aria-hidden />
      <InlineAutocomplete
        type="search"
        aria-label={translateText("Discogs durchsuchen")}
        placeholder={translateText("Interpret, Album, Lied oder Katalognummer …")}
        value={search}
        onValueChange={(catalogueSearch) => releases.setCatalogueFilter({ catalogueSearch })}
        options={options}
        locale={language}
        onKeyDown={(event) => goToFound(event, ROW)}
      />
      <label className="choice" data-field-id1988="3064">
        <input
          type="checkbox"
          data-field-id1988="3065"
          checked={hideAssigned}
          onChange={({ target }) => releases.setCatalogueFilter({ hideAssigned: target.checked })}
        />
        {translateText("Nur ohne zugeordneten Stellplatz")}
      </label>
    </div>
  );
}

function Rows({ rows, onMore }: { rows: readonly CatalogRow[]; onMore(): void }) {
  const { translateText, releases, language, locale } = useRoot();
  const items = useRootState((state) => state.items);
  const { catalogueSearch, hideAssigned, shown } = useStore(releases.state, (state) => state);
  const search = useDeferredValue(catalogueSearch);
  const found = useMemo(
    () => filterCatalogue(rows, items, { search, hideAssigned }),
    [rows, items, search, hideAssigned],
  );
  const tracks = rows.reduce((sum, row) => sum + row.tracks.length, 0);
  return (
    <section className="catalogue-rows">
      <div className="table-head">
        <h3 role="status">
          {formatCount(found.length, locale())} {countedWord(language(), "collectionEntries", found.length)} ·{" "}
          {formatCount(tracks, locale())} {countedWord(language(), "trackEntries", tracks)}
        </h3>
      </div>
      {found.length === 0 && <NothingFound isEmpty={rows.length === 0} />}
      <ul className="list" onKeyDown={(event) => goDownList(event, ROW)}>
        {found.slice(0, shown).map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same release may stand there twice
          <li key={`${row.release_id} ${index}`}>
            <Row row={row} number={index} />
          </li>
        ))}
      </ul>
      {found.length > shown && (
        <button type="button" className="catalogue-more" data-field-id1988="3067" onClick={onMore}>
          {translateText("Weitere 30 anzeigen")}
        </button>
      )}
    </section>
  );
}

/** Most people have no catalogue of their own: what they look for is on Discogs itself. */
function NothingFound({ isEmpty }: { isEmpty: boolean }) {
  const { translateText, navigateTo } = useRoot();
  const occupied = useRootState(isOccupied);
  return (
    <div className="empty">
      <Disc3 aria-hidden />
      {!isEmpty && (
        <>
          <h3>{translateText("Keine Treffer")}</h3>
          <p>{translateText("Versuche einen kürzeren Suchbegriff oder ändere die Filter.")}</p>
        </>
      )}
      <button
        type="button"
        data-field-id1988="3904"
        disabled={occupied}
        onClick={() => navigateTo("discogs-online")}
      >
        <Download aria-hidden />
        {translateText("Discogs online nachladen")}
      </button>
    </div>
  );
}

function Row({ row, number }: { row: CatalogRow; number: number }) {
  const { translateText, releases, texts } = useRoot();
  const media = useRootState(({ items }) => mediaByRelease(items).get(Number(row.release_id)));
  return (
    <button
      type="button"
      className="list-row catalogue-row"
      data-field-id1988="3066"
      data-field-key1988={number}
      onClick={() => releases.openCatalogRelease(row)}
    >
      <span>
        <strong>{row.Title}</strong>
        <span>{row.Artist}</span>{" "}
        <span className="quiet">{[row.Released, row.Format].filter(Boolean).join(" · ")}</span>
      </span>
      <span className={media ? undefined : "quiet"}>
        {media?.map(texts.locationPhrase).join(" / ") ?? translateText("Noch kein Stellplatz zugeordnet")}
      </span>
    </button>
  );
}
