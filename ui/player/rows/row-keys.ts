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
      // The row shows all that can be done with it, as under the pointer.
      if ((target as Element).matches(":focus-visible")) visited?.setAttribute("data-near", "");
    },
    options,
  );
  list.addEventListener("focusout", () => visited?.removeAttribute("data-near"), options);
  return () => listening.abort();
}
