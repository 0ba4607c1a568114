/** The recordings that were found, and what shows in their place. */
import { CircleAlert, ListMusic, ListPlus, Music, Search } from "lucide-react";
import { Fragment, type RefObject, useCallback, useEffect, useMemo, useRef } from "react";
import type { MusicRecord1500 } from "../../../shared/music";
import { resultPageSize1500 } from "../list-values";
import { RecordRow } from "../rows/record-row";
import { VirtualRecordList1604 } from "../rows/virtual-list";
import { AlbumCover } from "../screens/album-cover";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { phaseKey } from "../screens/phases";
import { MusicSetup } from "./catalogue-status";
import { useFilterText } from "./filters";
import { isSameAlbum, numbersOnAlbums } from "./list-numbers";

export function ResultRows({ scroller }: { scroller: RefObject<HTMLElement | null> }) {
  const { text } = useLabels();
  const records = usePageState((state) => state.records);
  const first = usePageState((state) => (state.list.mode === "pages" ? state.offset : 0));
  const total = usePageState((state) => (state.list.mode === "infinite" ? state.total : 0));
  const isLoading = usePageState((state) => state.listLoading);
  const hasFailed = usePageState((state) => state.listFailed);
  const hasAlbums = usePageState((state) => state.view === "albums");
  // The page that manages the music says above the list what is to be done.
  const needsMusic = usePageState(({ mode, status }) => mode === "player" && status?.stats.records === 0);

  const albumNumbers = useMemo(
    () => (hasAlbums ? numbersOnAlbums(records) : undefined),
    [hasAlbums, records],
  );
  const renderRow = useCallback(
    (record: MusicRecord1500, index: number) => {
      const isNewAlbum = hasAlbums && !isSameAlbum(record, records[index - 1]);
      return (
        <Fragment>
          {isNewAlbum && (
            <h3 className="album-heading">
              <AlbumCover record={record} isSmall />
              <span>{record.album || text("noAlbum")}</span>{" "}
              <small>
                {record.artist || text("unknown")}
                {record.year ? ` · ${record.year}` : ""}
              </small>
            </h3>
          )}
          <RecordRow record={record} number={albumNumbers?.[index] ?? first + index + 1} isQueued={false} />
        </Fragment>
      );
    },
    [albumNumbers, first, hasAlbums, records, text],
  );

  if (records.length === 0) {
    if (isLoading) return <LoadingRows />;
    if (hasFailed) return <FailedList />;
    return needsMusic ? <NoMusic /> : <EmptyList />;
  }
  return (
    <>
      <VirtualRecordList1604 records={records} total={total} scrollRef={scroller} renderRow={renderRow} />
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

/** Other filters would find nothing either: there is music to wait for, or to look after. */
function NoMusic() {
  const { text } = useLabels();
  const phase = usePageState(({ progress }) => (progress?.running ? progress.phase : undefined));
  if (phase === undefined) return <MusicSetup />;
  return (
    <p className="empty" role="status">
      <span className="spinner" aria-hidden /> {text(phaseKey(phase))}
    </p>
  );
}

function FailedList() {
  const page = useMusicPage();
  const { file, text } = useLabels();
  return (
    <div className="empty">
      <CircleAlert aria-hidden />
      <h3>{text("requestError")}</h3>
      <button type="button" data-field-id1988="3933" onClick={page.refreshMusicList1500}>
        {file("retry")}
      </button>
    </div>
  );
}

function EmptyList() {
  const page = useMusicPage();
  const { text } = useLabels();
  const suggestions = usePageState((state) => state.suggestions);
  const unknownLanguages = usePageState((state) =>
    state.filters.languages?.length ? (state.status?.stats.languageUnknown ?? 0) : 0,
  );
  const isPlaylist = usePageState((state) => state.view === "playlists");
  const hasTitles = usePageState(({ status }) => status?.stats.totalRecords !== 0);
  const playlists = usePageState((state) => state.playlists);
  const chosen = usePageState((state) => state.playlist);
  const filters = useFilterText();
  const playlist = isPlaylist ? playlists.find(({ id }) => id === chosen) : undefined;
  if (isPlaylist && !playlist) return <NoPlaylist hasSome={playlists.length > 0} />;
  if (!hasTitles) return <p className="empty">{text("recordsCount", { count: 0 })}</p>;
  if (playlist?.recordIds.length === 0) return <EmptyPlaylist />;
  return (
    <div className="empty">
      <Music aria-hidden size={40} />
      <h3>{text(page.nothingSelected() ? "noFilterSelection" : "noResults")}</h3>
      <small>{filters}</small>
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
            onClick={() => page.browse({ searchField: suggestion, query: suggestion, matchMode: undefined })}
          >
            <Search aria-hidden size={16} />
            {suggestion}
          </button>
        ))}
      </div>
    </div>
  );
}

function NoPlaylist({ hasSome }: { hasSome: boolean }) {
  const page = useMusicPage();
  const { text } = useLabels();
  return (
    <div className="empty">
      <ListMusic aria-hidden size={40} />
      <h3>{text(hasSome ? "choosePlaylist" : "noPlaylists")}</h3>
      {/* Otherwise the button stands beside the lists. */}
      {!hasSome && (
        <button
          type="button"
          className="primary"
          data-field-id1988={3995}
          onClick={() => page.openDialog({ playlistName: {} })}
        >
          <ListPlus aria-hidden />
          {text("createPlaylist")}
        </button>
      )}
    </div>
  );
}

function EmptyPlaylist() {
  const page = useMusicPage();
  const { text } = useLabels();
  return (
    <div className="empty">
      <ListMusic aria-hidden size={40} />
      <h3>{text("emptyPlaylist")}</h3>
      <p>{text("emptyPlaylistHelp")}</p>
      <button type="button" data-field-id1988={3587} onClick={page.clearMusicFilters1500}>
        {text("lookForTracks")}
      </button>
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
  const hasFailed = usePageState((state) => state.listFailed);
  const end = useRef<HTMLDivElement>(null);
  const size = resultPageSize1500;
  const hasMore = loaded < (mode === "infinite" ? total : Math.min(size, total - offset));

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each load the end lies elsewhere
  useEffect(() => {
    const mark = end.current;
    const Observer = (mark?.ownerDocument.defaultView as (Window & typeof globalThis) | null)
      ?.IntersectionObserver;
    if (!hasMore || isLoading || !mark || !Observer) return;
    // After a failure the user asks again: with the button, or by coming back to the end.
    let mayAsk = !hasFailed;
    const observer = new Observer(
      (entries) => {
        if (entries.at(-1)?.isIntersecting && mayAsk) page.loadMore();
        mayAsk = true;
      },
      { root: scroller.current, rootMargin: "500px 0px" },
    );
    observer.observe(mark);
    return () => observer.disconnect();
  }, [hasFailed, hasMore, isLoading, loaded, page, scroller]);

  const more = (
    <button type="button" data-field-id1988={3594} disabled={isLoading} onClick={page.loadMore}>
      {listText(isLoading ? "loading" : "loadMore")}
    </button>
  );
  if (mode === "infinite") {
    return (
      <div ref={end} className="list-end">
        <span className="quiet">
          {loaded} / {total}
        </span>
        {hasMore ? more : <span>{listText("allLoaded")}</span>}
      </div>
    );
  }
  return (
    <nav className="list-end">
      {hasMore && hasFailed && more}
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
