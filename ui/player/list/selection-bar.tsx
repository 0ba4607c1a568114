import { X } from "lucide-react";
import { useMemo } from "react";
import { AssignmentButtons } from "../management/assignments";
import { isListThere } from "../page/results";
import { useFollowedIds } from "../queue/queue-rows";
import { useFollowing, useLabels, useMusicPage, usePageState, useResultCount } from "../screens/context";

/** What can be done with the titles that are ticked. */
export function SelectionBar() {
  const page = useMusicPage();
  const { help, text } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const selection = usePageState((state) => state.selection);
  const isBusy = usePageState((state) => state.busy);
  return (
    <div className="selection-bar">
      <SelectAll />
      {selection.size > 0 && (
        <>
          <strong data-field-id1988={3580}>{text("selectedCount", { count: selection.size })}</strong>
          {isPlayer ? (
            <>
              <button
                type="button"
                data-field-id1988={3581}
                data-help1602={help("selectedPlay")}
                disabled={isBusy}
                onClick={() => void page.playMusicIds1500([...selection])}
              >
                {text("playSelected")}
              </button>
              <button
                type="button"
                data-field-id1988={3582}
                data-help1602={help("selectedAppend")}
                disabled={isBusy}
                onClick={() => void page.appendMusicIds1500([...selection])}
              >
                {text("queueSelected")}
              </button>
            </>
          ) : (
            <AssignmentButtons />
          )}
          <button
            type="button"
            className="icon"
            data-field-id1988={3583}
            data-help1602={text("clearSelection")}
            aria-label={text("clearSelection")}
            onClick={() => page.state.set({ selection: new Set() })}
          >
            <X aria-hidden />
          </button>
        </>
      )}
    </div>
  );
}

function SelectAll() {
  const page = useMusicPage();
  const { help, list: listText, text } = useLabels();
  const isFollowing = useFollowing();
  const followed = useFollowedIds();
  const records = usePageState((state) => state.records);
  const selection = usePageState((state) => state.selection);
  const hasPages = usePageState((state) => state.list.mode === "pages");
  const isLoading = usePageState((state) => state.listLoading);
  const isThere = usePageState(isListThere) || isFollowing;
  const results = useResultCount();
  const ids = useMemo(
    () => (isFollowing ? followed : records.map(({ id }) => id)),
    [followed, isFollowing, records],
  );
  const chosen = selection.size === 0 ? 0 : ids.filter((id) => selection.has(id)).length;
  const isAll = ids.length > 0 && chosen === ids.length;

  function selectAll(isOn: boolean): void {
    const changed = new Set(selection);
    for (const id of ids) {
      if (isOn) changed.add(id);
      else changed.delete(id);
    }
    page.state.set({ selection: changed });
  }

  return (
    <label className="choice" data-field-id1988={3578}>
      <input
        type="checkbox"
        data-field-id1988={3579}
        data-help1602={help("select")}
        checked={isAll}
        disabled={!isThere || ids.length === 0}
        data-rows={ids.length > 0 ? "some" : isLoading ? undefined : "none"}
        ref={(box) => {
          if (box) box.indeterminate = chosen > 0 && !isAll;
        }}
        onChange={({ target }) => selectAll(target.checked)}
      />
      {/* How many are chosen stands in the place of these words. */}
      <span className={selection.size > 0 ? "visually-hidden" : "words"}>
        {hasPages ? text("allOnPage") : listText("allLoadedTracks")}
      </span>
      {/* In small windows a number stands for all words. */}
      <span className="count" aria-hidden>
        {selection.size || results}
      </span>
    </label>
  );
}
