/** What the list shows: view, search, filters and order. */
import { ChevronDown, ListMusic, RotateCcw, Search, SlidersHorizontal } from "lucide-react";
import { withColon } from "../../../texts/with-colon";
import { goToFound } from "../../shell/base/arrow-keys";
import { CardButton } from "../../shell/base/card";
import { listOrder, type MusicView, managementViews } from "../page/browsing";
import { musicSortKeys } from "../page/list-preferences";
import { useLabels, useMusicPage, usePageState, useResultCount } from "../screens/context";
import { PlaylistChooser } from "./playlists";

const playerViews: readonly MusicView[] = [...managementViews, "favourites", "playlists"];
const windowViews: readonly MusicView[] = [...managementViews, "favourites", "top110", "playlists"];
const FIRST_TITLE = ".music-scroller:not([hidden]) :is(.row-play, .row-main)";
const letters = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"];

export function Toolbar() {
  const page = useMusicPage();
  const { player: playerText, text, window: windowText } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const searchField = usePageState((state) => state.searchField);
  const view = usePageState((state) => state.view);
  const hasWindow = usePageState((state) => state.libraryWindow);
  const views = isPlayer ? (hasWindow ? windowViews : playerViews) : managementViews;
  return (
    <div className="music-toolbar">
      <select
        data-field-id1988={3549}
        aria-label={playerText("browse")}
        value={view}
        onChange={({ target }) => page.browse({ view: target.value as MusicView })}
      >
        {views.map((choice) => (
          <option key={choice} value={choice}>
            {choice === "top110" ? windowText("top110") : text(choice)}
          </option>
        ))}
      </select>
      <form
        className="search-box"
        onSubmit={(event) => {
          event.preventDefault();
          void page.searchMusic1500();
        }}
      >
        <input
          type="search"
          data-field-id1988={3551}
          aria-label={text("searchPlaceholder")}
          placeholder={text("searchPlaceholder")}
          value={searchField}
          onChange={({ target }) => {
            page.state.set({ searchField: target.value });
            page.searchAhead();
            // Nothing stands there any more, so nothing is left out.
            if (target.value === "" && page.state.get().query !== "") void page.searchMusic1500();
          }}
          onKeyDown={(event) => goToFound(event, FIRST_TITLE)}
        />
        <button
          type="submit"
          className="icon"
          data-field-id1988={3553}
          data-help1602={text("search")}
          aria-label={text("search")}
        >
          <Search aria-hidden />
        </button>
      </form>
      <button
        type="button"
        className="flat"
        data-field-id1988={3554}
        aria-label={text("filters")}
        onClick={() => page.openDialog({ filters: true })}
      >
        <SlidersHorizontal aria-hidden />
        <span>{text("filters")}</span>
      </button>
      <button
        type="button"
        className="icon"
        data-field-id1988={3555}
        aria-label={text("clear")}
        data-help1602={text("clear")}
        onClick={page.clearMusicFilters1500}
      >
        <RotateCcw aria-hidden />
      </button>
      {isPlayer ? (
        <button
          type="button"
          className="flat"
          data-field-id1988={3576}
          aria-label={text("actions")}
          onClick={() => page.openDialog({ actions: true })}
        >
          <ListMusic aria-hidden />
          <span>{text("actions")}</span>
        </button>
      ) : (
        <ResultCount />
      )}
    </div>
  );
}

export function ResultCount() {
  return (
    <p role="status" className="quiet result-count" data-field-id1988={3573}>
      {useResultCount()}
    </p>
  );
}

/** Order and paging of the list. */
export function ListOptions() {
  const page = useMusicPage();
  const { list: listText } = useLabels();
  const { mode } = usePageState((state) => state.list);
  const sortBy = usePageState((state) => listOrder(state).sortBy);
  const direction = usePageState((state) => listOrder(state).direction);
  const mayKeepOrder = usePageState(({ view }) => view === "playlists");
  const order = sortBy ? `${listText(sortBy)} ${direction === "asc" ? "↑" : "↓"}` : listText("ownOrder");
  return (
    <CardButton
      id="list-options"
      field={3556}
      className="flat"
      label={
        <>
          <span>
            <span className="long">{withColon(listText("sortBy"))} </span>
            {order}
            <span className="long mode"> · {listText(mode)}</span>
          </span>
          <ChevronDown aria-hidden />
        </>
      }
    >
      <label className="field" data-field-id1988={3557}>
        {listText("display")}
        <select
          data-field-id1988={3558}
          value={mode}
          onChange={({ target }) =>
            page.setListPreferences({ mode: target.value === "pages" ? "pages" : "infinite" })
          }
        >
          <option value="infinite">{listText("infinite")}</option>
          <option value="pages">{listText("pages")}</option>
        </select>
      </label>
      <label className="field" data-field-id1988={3559}>
        {listText("sortBy")}
        <select
          data-field-id1988={3560}
          value={sortBy ?? ""}
          onChange={({ target }) =>
            page.sortList({ sortBy: musicSortKeys.find((key) => key === target.value) })
          }
        >
          {mayKeepOrder && <option value="">{listText("ownOrder")}</option>}
          {musicSortKeys.map((key) => (
            <option key={key} value={key}>
              {listText(key)}
            </option>
          ))}
        </select>
      </label>
      <label className="field" data-field-id1988={3561}>
        {listText("direction")}
        <select
          data-field-id1988={3562}
          value={direction}
          disabled={!sortBy}
          onChange={({ target }) => page.sortList({ direction: target.value === "desc" ? "desc" : "asc" })}
        >
          <option value="asc">{listText("asc")}</option>
          <option value="desc">{listText("desc")}</option>
        </select>
      </label>
    </CardButton>
  );
}

/** The letters, or the playlists, where the view is about one of them. */
export function ViewChoice() {
  const view = usePageState((state) => state.view);
  if (view === "az") return <Letters />;
  return view === "playlists" && <PlaylistChooser />;
}

function Letters() {
  const page = useMusicPage();
  const { text } = useLabels();
  const letter = usePageState((state) => state.letter);
  return (
    <fieldset className="letters" aria-label={text("az")}>
      <button
        type="button"
        data-field-id1988={3563}
        aria-pressed={letter === ""}
        onClick={() => page.browse({ letter: "" })}
      >
        {text("all")}
      </button>
      {letters.map((choice) => (
        <button
          key={choice}
          type="button"
          data-field-id1988={3564}
          data-field-key1988={choice}
          aria-pressed={letter === choice}
          onClick={() => page.browse({ letter: choice })}
        >
          {choice}
        </button>
      ))}
      <input
        data-field-id1988={3566}
        aria-label={text("az")}
        maxLength={2}
        value={letter}
        onChange={({ target }) => page.browse({ letter: target.value.trim() })}
      />
    </fieldset>
  );
}
