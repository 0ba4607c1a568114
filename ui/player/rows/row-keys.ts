/** Takes the keyboard through a list of thousands: arrows go from row to row, and Tab leaves the list after one of them. */

const CONTROLS = "button, input, [tabindex]";

const rowOf = (element: Element | null) => element?.closest<HTMLElement>("[data-record-id]") ?? undefined;
const controlsOf = (row: Element) => [...row.querySelectorAll<HTMLElement>(CONTROLS)];

/** Hears the keys until the returned function is called. */
export function followRowKeys(list: HTMLElement, scroller: HTMLElement): () => void {
  const { ownerDocument: document } = list;
  /** Where the user was last. */
  let visited: HTMLElement | undefined;

  /** Leaves only one row on the way: the one that the user is in or was in, or the first that is seen. */
  function chooseStop(): void {
    const rows = [...list.querySelectorAll<HTMLElement>("[data-record-id]")];
    const { bottom, top } = scroller.getBoundingClientRect();
    const isSeen = (row: HTMLElement) => {
      const place = row.getBoundingClientRect();
      return place.top >= top - 1 && place.bottom <= bottom + 1;
    };
    if (!visited?.isConnected || (!visited.contains(document.activeElement) && !isSeen(visited))) {
      visited = rows.find(isSeen) ?? rows[0];
    }
    for (const row of rows) {
      const tabIndex = row === visited ? 0 : -1;
      for (const control of controlsOf(row)) if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex;
    }
  }

  function goToNeighbour(event: KeyboardEvent): void {
    const control = event.target as HTMLElement;
    const row = rowOf(control);
    if (!row || !list.contains(row)) return;
    event.preventDefault();
    const next = event.key === "ArrowDown" ? row.nextElementSibling : row.previousElementSibling;
    if (next && rowOf(next) === next) controlsOf(next)[controlsOf(row).indexOf(control)]?.focus();
  }

  /** Where the keyboard is: what is done there may take the row away. */
  let held: { row: HTMLElement; control: number } | undefined;
  const rowsChange = new MutationObserver(() => {
    if (!held || held.row.isConnected || document.activeElement !== document.body) return;
    const { control, row } = held;
    held = undefined;
    // The row that moved up goes on with the same control. None has where the row was only scrolled away.
    const place = Number(row.dataset.ordinal);
    const next = [place, place - 1]
      .map((each) => list.querySelector(`[data-ordinal="${each}"]`))
      .find(Boolean);
    if (next) controlsOf(next)[control]?.focus({ preventScroll: true });
  });
  rowsChange.observe(list, { childList: true });

  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  document.addEventListener(
    "keydown",
    (event) => {
      if (scroller.clientHeight === 0 || event.altKey || event.ctrlKey || event.metaKey) return;
      if (event.key === "Tab") chooseStop();
      else if (event.key === "ArrowDown" || event.key === "ArrowUp") goToNeighbour(event);
    },
    options,
  );
  list.addEventListener(
    "focusin",
    ({ target }) => {
      visited = rowOf(target as Element);
      held = visited && {
        row: visited,
        control: controlsOf(visited).indexOf(target as HTMLElement),
      };
      // The row shows all that can be done with it, as under the pointer.
      if ((target as Element).matches(":focus-visible")) visited?.setAttribute("data-near", "");
    },
    options,
  );
  list.addEventListener(
    "focusout",
    () => {
      visited?.removeAttribute("data-near");
      // Who went elsewhere is not called back; a row that is taken away is still there at this moment.
      const left = held;
      queueMicrotask(() => {
        if (held === left && left?.row.isConnected) held = undefined;
      });
    },
    options,
  );
  return () => {
    listening.abort();
    rowsChange.disconnect();
  };
}
