/** Which albums one owns, on the shelf and as files. */
import { RefreshCw, SlidersHorizontal } from "lucide-react";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { MediaRecord } from "../../../records/record";
import type { MediaOverviewTracks } from "../../../shared/music";
import { translateKey } from "../../../texts/translate";
import { goDownList, goToFound } from "../../shell/base/arrow-keys";
import { useRoot, useRootState } from "../../shell/root/context";
import { requestMusic1500 } from "../request";
import { Pager } from "../screens/pager";
import { OverviewContext, TracksAnswer, useOverviewText } from "./tracks";
import { useAnswer } from "./use-answer";
import { useOverview, useSettled } from "./use-overview";
import { OverviewCard1500 } from "./work-card";
import { type FormatFilter, filterWorks } from "./works";
import "./overview.css";

/**
 * Both callbacks may be missing; the buttons that would call them are then not drawn.
 */
interface MediaOverviewProps {
  lang: string;
  collection: readonly MediaRecord[];
  onOpenAlbum?(recordId: string): void;
  onOpenMusic?(): void;
}

/**
 * Ties the overview to the root: the records come from its state, and the two ways out of the page
 * become plain callbacks, so the parts below know nothing of navigation.
 */
export function MediaOverviewPage() {
  const root = useRoot();
  const collection = useRootState((state) => state.items);
  return (
    <MediaOverviewPage1500
      lang={root.language()}
      collection={collection}
      onOpenAlbum={(recordId) => {
        // The record is looked up at the moment of the click, not taken from the last drawing. If
        // it has left the collection meanwhile, nothing happens and the page stays.
        const record = root.state.get().items.find(({ id }) => id === recordId);
        if (!record) return;
        root.navigateTo("collection");
        root.openDetails(record);
      }}
      onOpenMusic={() => root.navigateTo("music")}
    />
  );
}

/**
 * The first size is the one the page starts with.
 */
const pageSizes = [50, 100] as const;
/**
 * Finds the button that opens a card. The arrow keys in the search field and in the list go by
 * this class, so it must stay the same as the one in the work card.
 */
const OPEN_WORK = ".work-open";
/**
 * The order is that of the buttons. An empty label stands for a translated text, put in where the
 * button is drawn; the other labels are the same in each language.
 */
const formats: readonly (readonly [FormatFilter, label: string])[] = [
  ["all", ""],
  ["cd", "CD"],
  ["vinyl", "Vinyl"],
  ["digital", "MP3 / WAV"],
  ["other", "MC / TB / MD"],
];

/**
 * Works come from useOverview, pass through the filter and are then cut to one page. Search,
 * format, page and size live here and nowhere else, so a reload of the music library renews the
 * works without touching what the user has chosen.
 */
function MediaOverviewPage1500({ collection, lang, onOpenAlbum, onOpenMusic }: MediaOverviewProps) {
  const text = useCallback(
    (key: string, values?: Readonly<Record<string, unknown>>) => translateKey(lang, key, values),
    [lang],
  );
  // The overview holds the rows as the library gave them, works the list grouped from shelf and
  // rows. After a failed load the earlier overview stays, so works can be shown beside the error.
  // The loading flag is also set until the first grouping is done, which keeps the note about no
  // results from appearing too early.
  const { hasFailed, isAvailable, isLoading, overview, reload, reloads, works } = useOverview(
    collection,
    lang,
  );
  // The field shows the input at once, while the filter and the question about files use the
  // settled search: trimmed, and 250 ms after the last change. Typing therefore neither filters
  // nor asks with each key.
  const [input, setInput] = useState("");
  const search = useSettled(input);
  const [format, setFormat] = useState<FormatFilter>("all");
  const [multipleOnly, setMultipleOnly] = useState(false);
  // Closing the filters only hides them. They stay in force, and data-filtered on the button tells
  // that something is still set.
  const [filtersOpen, setFiltersOpen] = useState(false);
  const [pageSize, setPageSize] = useState<number>(pageSizes[0]);
  // The page asked for, which may lie beyond the end once the list has become shorter; the page
  // drawn is worked out from it below.
  const [wantedPage, setPage] = useState(0);
  // Serves two kinds of scrolling: the effect moves the list inside this element, the pager moves
  // the window to it.
  const results = useRef<HTMLElement>(null);

  // Goes through all works, so it is kept until the works or one of the choices change. Turning a
  // page or opening the filters doesn't filter again.
  const found = useMemo(
    () => filterWorks(works, search, format, multipleOnly),
    [format, multipleOnly, search, works],
  );
  // An empty list still has one page, otherwise the page below would become -1.
  const pages = Math.max(1, Math.ceil(found.length / pageSize));
  // A reload can shorten the list without any change of the question, and then no effect sets the
  // page back. With 120 works and 50 a page, page 2 shows works 100 to 119; if 60 are left, there
  // are two pages, and page 1 with works 50 to 59 is drawn instead of an empty one.
  const page = Math.min(wantedPage, pages - 1);
  const shown = found.slice(page * pageSize, (page + 1) * pageSize);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another question has its own first page
  useEffect(() => setPage(0), [format, multipleOnly, pageSize, search]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new list is seen from its beginning
  useEffect(() => void results.current?.scrollTo({ top: 0 }), [format, multipleOnly, page, pageSize, search]);

  // Files without an album are asked for only when the filters could let them through: they are
  // digital, so CD, vinyl and other formats rule them out, and so does the choice of multiple
  // forms.
  const looksForFiles = isAvailable && (format === "all" || format === "digital") && !multipleOnly;
  // Used twice: as the status above the list and as the name of the results region.
  const count = text("results", { count: found.length });
  // The revision goes down with the texts, so that an opened folder asks for its files in the same
  // overview its row came from.
  return (
    <OverviewContext value={{ text, revision: overview.revision }}>
      <section className="media-overview">
        <header className="overview-title">
          <h2>{text("mediaOverview")}</h2>
          <p className="quiet">{text("overviewSubtitle")}</p>
        </header>
        <div className="overview-search">
          <label data-field-id1988={3425}>
            <span className="visually-hidden">{text("overviewSearch")}</span>
            <input
              type="search"
              data-field-id1988={3426}
              placeholder={text("overviewSearch")}
              value={input}
              onChange={({ target }) => setInput(target.value)}
              onKeyDown={(event) => goToFound(event, OPEN_WORK)}
            />
          </label>
          <button
            type="button"
            className="flat"
            data-field-id1988={3427}
            aria-expanded={filtersOpen}
            data-filtered={format !== "all" || multipleOnly || undefined}
            onClick={() => setFiltersOpen(!filtersOpen)}
          >
            <SlidersHorizontal aria-hidden />
            {text("filters")}
          </button>
        </div>
        {filtersOpen && (
          <fieldset className="overview-filters" data-field-id1988={3428}>
            <legend className="visually-hidden" data-field-id1988={3429}>
              {text("overviewFormats")}
            </legend>
            <div className="segments filter">
              {formats.map(([choice, label]) => (
                <button
                  key={choice}
                  type="button"
                  data-field-id1988={3430}
                  data-field-key1988={choice}
                  aria-pressed={format === choice}
                  onClick={() => setFormat(choice)}
                >
                  {label || text("overviewAllFormats")}
                </button>
              ))}
            </div>
            <label className="choice" data-field-id1988={3431}>
              <input
                type="checkbox"
                data-field-id1988={3432}
                checked={multipleOnly}
                onChange={({ target }) => setMultipleOnly(target.checked)}
              />
              {text("overviewMultiple")}
            </label>
          </fieldset>
        )}
        <div className="table-head overview-head">
          <h3 role="status">
            {count}
            {isLoading && ` · ${text("loading")}`}
          </h3>
          <button
            type="button"
            className="icon"
            data-field-id1988={3424}
            aria-label={text("refresh")}
            title={text("refresh")}
            disabled={!isAvailable || isLoading}
            onClick={reload}
          >
            <RefreshCw aria-hidden />
          </button>
          <fieldset className="segments" aria-label={text("overviewPageSize")}>
            {pageSizes.map((size) => (
              <button
                key={size}
                type="button"
                data-field-id1988={3433}
                data-field-key1988={size}
                aria-pressed={pageSize === size}
                onClick={() => setPageSize(size)}
              >
                {size}
              </button>
            ))}
          </fieldset>
        </div>
        <section
          ref={results}
          className="overview-results"
          aria-label={count}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
          tabIndex={0}
        >
          <p className="quiet overview-note">{text("overviewInventoryNote")}</p>
          {!isAvailable && <p className="notice">{text("overviewNotAvailable")}</p>}
          {hasFailed && (
            <p className="notice danger" role="alert" data-field-id1988={3434}>
              {text("overviewLoadError")}
            </p>
          )}
          <ul onKeyDown={(event) => goDownList(event, OPEN_WORK)}>
            {shown.map((work) => (
              <OverviewCard1500 key={work.id} work={work} onOpenAlbum={onOpenAlbum} />
            ))}
          </ul>
          {shown.length === 0 && !isLoading && (
            <div className="empty">
              <h3>{text("overviewNoResults")}</h3>
            </div>
          )}
          {looksForFiles && search !== "" && (
            <UnassignedTracks key={search} search={search} reloads={reloads} />
          )}
          {overview.unassignedTracks > 0 && (
            <aside className="overview-unassigned">
              <p>
                {text("overviewUnassigned", { count: overview.unassignedTracks })}
                <br />
                <small className="quiet">{text("overviewUnassignedHelp")}</small>
              </p>
              {onOpenMusic && (
                <button type="button" data-field-id1988={3437} onClick={onOpenMusic}>
                  {text("overviewOpenManagement")}
                </button>
              )}
            </aside>
          )}
        </section>
        <footer className="overview-pager">
          <Pager
            page={page}
            pages={pages}
            onPage={(next) => {
              // A changed page also runs the effect that sets the list back to its top; the call
              // below is for the window alone.
              setPage(next);
              // In a small window the whole page scrolls, and the pager stands at its end.
              results.current?.scrollIntoView();
            }}
            t={text}
            ids={[3417, 3418]}
          />
        </footer>
      </section>
    </OverviewContext>
  );
}

/** What the search finds among the files that belong to no album. */
function UnassignedTracks({ reloads, search }: { reloads: number; search: string }) {
  const text = useOverviewText();
  // Needs no reset for another search, since the parent uses the search as key and so mounts this
  // part anew with page 0. A reload of the music keeps the page.
  const [page, setPage] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a change of the music the answer may be another
  const ask = useCallback(
    (signal: AbortSignal) =>
      requestMusic1500(
        "overview",
        { unassignedQuery: search, offset: page * 50, limit: 50 },
        signal,
      ) as Promise<MediaOverviewTracks>,
    [page, reloads, search],
  );
  // A change of page, search or reloads makes a new ask, and with it useAnswer aborts the question
  // before.
  const { answer, errorKey, isLoading } = useAnswer(ask);
  // When nothing is found the whole section is left out. Loading and failure are still told, so a
  // missing section means an answer with a total of 0.
  if (!isLoading && !errorKey && !answer?.total) return null;
  // The earlier answer is dropped as soon as a new question starts, so the heading with the count
  // stands only beside a finished result.
  return (
    <section className="overview-found">
      {answer && (
        <>
          <h3>{text("overviewUnassigned", { count: answer.total })}</h3>
          <p className="quiet">{text("overviewUnassignedHelp")}</p>
        </>
      )}
      <TracksAnswer
        answer={answer}
        errorKey={errorKey}
        isLoading={isLoading}
        ids={[3435, 3436]}
        page={page}
        onPage={setPage}
      />
    </section>
  );
}
