/** The list of recordings with all that belongs to it. */
import { ListMusic, Music, Search } from "lucide-react";
import { Fragment, type RefObject, useCallback, useEffect, useRef, useState } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { resultPageSize1500 } from "../list-values";
import { AssignmentButtons } from "../management/assignments";
import { fetchQueueRecords1500 } from "../request";
import { useLabels, useMusicPage, usePageState, usePlayerState } from "./context";
import { FilterSummary } from "./filters";
import { highlightPalette1602, highlightStyle1602, readHighlight, saveHighlight } from "./highlight";
import { RecordRow } from "./record-row";
import { ListOptions, Toolbar } from "./toolbar";
import { VirtualRecordList1604 } from "./virtual-list";

const MOST_QUEUE_ROWS = 100;

export function Catalogue() {
  const isReady = usePageState((state) => state.status?.ready === true);
  const isFollowing = useFollowing();
  const scroller = useRef<HTMLDivElement>(null);
  if (!isReady) return null;
  return (
    <section className="music-catalogue">
      <Toolbar />
      {!isFollowing && <ListOptions />}
      <FilterSummary />
      <ResultBar scroller={scroller} />
      <SelectionBar />
      <div ref={scroller} className="music-scroller">
        {isFollowing ? <QueueRows scroller={scroller} /> : <ResultRows scroller={scroller} />}
      </div>
    </section>
  );
}

/** Whether the list shows what plays instead of the search. */
export function useFollowing(): boolean {
  return usePageState((state) => state.following && state.mode === "player");
}

function ResultBar({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const page = useMusicPage();
  const { help, player: playerText, text } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const isLoading = usePageState((state) => state.listLoading);
  const total = usePageState((state) => state.total);
  const isFollowing = useFollowing();
  const ahead = usePlayerState(({ index, queue }) => queue.length - index - 1);
  const hasQueue = usePlayerState(({ queue }) => queue.length > 0);
  return (
    <div className="row result-bar">
      <p role="status" className="quiet" data-field-id1988={3573}>
        {isLoading ? text("loading") : text("results", { count: total })}
      </p>
      {isPlayer && (
        <div className="segments">
          <button
            type="button"
            data-field-id1988={3574}
            aria-pressed={!isFollowing}
            onClick={() => page.state.set({ following: false })}
          >
            {playerText("browse")}
          </button>
          <button
            type="button"
            data-field-id1988={3575}
            title={help("sequence")}
            aria-pressed={isFollowing}
            disabled={!hasQueue}
            onClick={() => {
              page.state.set({ following: true });
              scroller.current?.scrollTo({ top: 0 });
            }}
          >
            {playerText("sequence")} ({hasQueue ? ahead : 0})
          </button>
        </div>
      )}
      {isPlayer && (
        <button type="button" data-field-id1988={3576} onClick={() => page.openDialog({ actions: true })}>
          <ListMusic aria-hidden size={18} />
          {text("actions")}
        </button>
      )}
      {isPlayer && <HighlightChoice />}
    </div>
  );
}

function HighlightChoice() {
  const { help, player: playerText } = useLabels();
  const [chosen, setChosen] = useState(readHighlight);
  const group = useRef<HTMLFieldSetElement>(null);

  useEffect(() => {
    const section = group.current?.closest<HTMLElement>(".music-page");
    if (!section) return;
    const page = section.ownerDocument.documentElement;
    const paint = () => {
      const style = highlightStyle1602(chosen, getComputedStyle(page).getPropertyValue("--panel").trim());
      section.style.setProperty("--playing", style.background);
      section.style.setProperty("--on-playing", style.foreground);
    };
    paint();
    const observer = new MutationObserver(paint);
    observer.observe(page, { attributes: true });
    return () => observer.disconnect();
  }, [chosen]);

  return (
    <fieldset ref={group} className="highlights" aria-label={playerText("colors")}>
      {highlightPalette1602.map(({ dark, id, light }) => (
        <button
          key={id}
          type="button"
          className="bare swatch"
          data-field-id1988={3577}
          data-field-key1988={id}
          aria-label={playerText(id)}
          aria-pressed={chosen === id}
          title={help("color")}
          style={{ background: `linear-gradient(135deg, ${light} 50%, ${dark} 50%)` }}
          onClick={() => {
            saveHighlight(id);
            setChosen(id);
          }}
        />
      ))}
    </fieldset>
  );
}

function SelectionBar() {
  const page = useMusicPage();
  const { help, list: listText, text } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const records = usePageState((state) => state.records);
  const selection = usePageState((state) => state.selection);
  const hasPages = usePageState((state) => state.list.mode === "pages");
  const isBusy = usePageState((state) => state.busy);
  const isLoading = usePageState((state) => state.listLoading);
  const chosen = records.filter(({ id }) => selection.has(id)).length;
  const isAll = records.length > 0 && chosen === records.length;

  function selectAll(isOn: boolean): void {
    const changed = new Set(selection);
    for (const { id } of records) {
      if (isOn) changed.add(id);
      else changed.delete(id);
    }
    page.state.set({ selection: changed });
  }

  return (
    <div className="row selection-bar" data-filled={selection.size > 0 || undefined}>
      <label className="choice" data-field-id1988={3578}>
        <input
          type="checkbox"
          data-field-id1988={3579}
          title={help("select")}
          checked={isAll}
          disabled={isLoading || records.length === 0}
          ref={(box) => {
            if (box) box.indeterminate = chosen > 0 && !isAll;
          }}
          onChange={({ target }) => selectAll(target.checked)}
        />
        {hasPages ? text("allOnPage") : listText("allLoadedTracks")}
      </label>
      {selection.size > 0 && (
        <>
          <span className="quiet" data-field-id1988={3580}>
            {text("selectedCount", { count: selection.size })}
          </span>
          {isPlayer && (
            <>
              <button
                type="button"
                data-field-id1988={3581}
                title={help("selectedPlay")}
                disabled={isBusy}
                onClick={() => void page.playMusicIds1500([...selection])}
              >
                {text("playSelected")}
              </button>
              <button
                type="button"
                data-field-id1988={3582}
                title={help("selectedAppend")}
                disabled={isBusy}
                onClick={() => void page.appendMusicIds1500([...selection])}
              >
                {text("queueSelected")}
              </button>
            </>
          )}
          {!isPlayer && <AssignmentButtons />}
          <button
            type="button"
            data-field-id1988={3583}
            onClick={() => page.state.set({ selection: new Set() })}
          >
            {text("clearSelection")}
          </button>
        </>
      )}
    </div>
  );
}

function ResultRows({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const records = usePageState((state) => state.records);
  const first = usePageState((state) => (state.list.mode === "pages" ? state.offset : 0));
  const isLoading = usePageState((state) => state.listLoading);
  usePageState((state) => state.view);
  const hasAlbums = page.effectiveView() === "albums";

  const renderRow = useCallback(
    (record: MusicRecord1500, index: number) => {
      const before = records[index - 1];
      const isNewAlbum = hasAlbums && (record.album !== before?.album || record.artist !== before?.artist);
      return (
        <Fragment>
          {isNewAlbum && (
            <h3 className="album-heading">
              {record.album || text("noAlbum")} <small>{record.artist || text("unknown")}</small>
            </h3>
          )}
          <RecordRow record={record} index={index} number={first + index + 1} isQueued={false} />
        </Fragment>
      );
    },
    [first, hasAlbums, records, text],
  );

  if (records.length === 0) return isLoading ? <LoadingRows /> : <EmptyList />;
  return (
    <>
      <VirtualRecordList1604 records={records} scrollRef={scroller} renderRow={renderRow} />
      <ListEnd scroller={scroller} />
    </>
  );
}

function LoadingRows() {
  const { text } = useLabels();
  return (
    <p className="empty" role="status" data-field-id1988={3586}>
      <span className="spinner" aria-hidden /> {text("loading")}
    </p>
  );
}

function EmptyList() {
  const page = useMusicPage();
  const { text } = useLabels();
  const suggestions = usePageState((state) => state.suggestions);
  const unknownLanguages = usePageState((state) =>
    state.filters.languages?.length ? (state.status?.stats.languageUnknown ?? 0) : 0,
  );
  const reason = page.nothingSelected()
    ? "noFilterSelection"
    : page.effectiveView() === "playlists"
      ? "emptyPlaylist"
      : "noResults";
  return (
    <div className="empty">
      <Music aria-hidden size={40} />
      <h3>{text(reason)}</h3>
      {unknownLanguages > 0 && <p>{text("languageMissingHint", { count: unknownLanguages })}</p>}
      <button type="button" data-field-id1988={3587} onClick={page.clearMusicFilters1500}>
        {text("clear")}
      </button>
      <div className="row">
        {suggestions.map((suggestion) => (
          <button
            key={suggestion}
            type="button"
            data-field-id1988={3588}
            onClick={() => page.browse({ searchField: suggestion, query: suggestion })}
          >
            <Search aria-hidden size={16} />
            {suggestion}
          </button>
        ))}
      </div>
    </div>
  );
}

/** The rest of the list: more rows as the end comes near, or pages. */
function ListEnd({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const page = useMusicPage();
  const { list: listText, text } = useLabels();
  const { mode } = usePageState((state) => state.list);
  const loaded = usePageState((state) => state.records.length);
  const total = usePageState((state) => state.total);
  const offset = usePageState((state) => state.offset);
  const isLoading = usePageState((state) => state.listLoading);
  const end = useRef<HTMLDivElement>(null);
  const hasMore = mode === "infinite" && loaded < total;

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each load the end lies elsewhere
  useEffect(() => {
    const mark = end.current;
    const Observer = (mark?.ownerDocument.defaultView as (Window & typeof globalThis) | null)
      ?.IntersectionObserver;
    if (!hasMore || isLoading || !mark || !Observer) return;
    const observer = new Observer(([entry]) => entry?.isIntersecting && page.loadMore(), {
      root: scroller.current,
      rootMargin: "500px 0px",
    });
    observer.observe(mark);
    return () => observer.disconnect();
  }, [hasMore, isLoading, loaded, page, scroller]);

  if (mode === "infinite") {
    return (
      <div ref={end} className="list-end">
        <span className="quiet">
          {loaded} / {total}
        </span>
        {hasMore ? (
          <button type="button" data-field-id1988={3594} disabled={isLoading} onClick={page.loadMore}>
            {listText(isLoading ? "loading" : "loadMore")}
          </button>
        ) : (
          <span>{listText("allLoaded")}</span>
        )}
      </div>
    );
  }
  const size = resultPageSize1500;
  return (
    <nav className="list-end">
      <button
        type="button"
        data-field-id1988={3595}
        disabled={offset === 0 || isLoading}
        onClick={() => page.goToOffset(Math.max(0, offset - size))}
      >
        {text("previousPage")}
      </button>
      <span>
        {text("page", { page: Math.floor(offset / size) + 1, pages: Math.max(1, Math.ceil(total / size)) })}
      </span>
      <button
        type="button"
        data-field-id1988={3596}
        disabled={offset + size >= total || isLoading}
        onClick={() => page.goToOffset(offset + size)}
      >
        {text("nextPage")}
      </button>
    </nav>
  );
}

/** The queue from the current title on. */
function QueueRows({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const queue = usePlayerState((state) => state.queue);
  const index = usePlayerState((state) => Math.max(0, state.index));
  usePageState((state) => state.known);
  const ids = queue.slice(index, index + MOST_QUEUE_ROWS);
  const unknown = [...new Set(ids.filter((id) => !page.recordOf(id)))].join("\n");

  useEffect(() => {
    if (unknown === "") return;
    fetchQueueRecords1500(unknown.split("\n")).then(
      ({ records }) => page.addRecords(records),
      () => undefined,
    );
  }, [page, unknown]);

  const loading = (id: string) =>
    ({
      id,
      title: text("loading"),
      artist: "",
      album: "",
      format: "mp3",
      languages: [],
    }) as unknown as MusicRecord1500;
  return (
    <VirtualRecordList1604
      disabled
      records={ids.map((id) => page.recordOf(id) ?? loading(id))}
      scrollRef={scroller}
      renderRow={(record, place) => (
        <RecordRow record={record} index={place} number={index + place + 1} isQueued />
      )}
    />
  );
}
