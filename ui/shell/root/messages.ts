/**
 * What went well is said for some seconds, or until something else opens; what went wrong as long as one stays where it
 * happened.
 */
import type { AppPageId } from "./navigation";
import type { Root } from "./types";

/** Long enough to read what went well. */
export const NOTICE_TIME = 6500;

interface Messages extends Pick<Root, "showError" | "showNotice"> {
  /** To be asked once the root is complete. */
  followPlace(): void;
}

export function createMessages(root: Root): Messages {
  const { state } = root;
  let noticeTimer: ReturnType<typeof setTimeout> | undefined;

  function followPlace(): void {
    let place = placeOf(root);
    let { errorText } = state.get();
    function follow(): void {
      const [last, lastError] = [place, errorText];
      place = placeOf(root);
      ({ errorText } = state.get());
      const isNew = (part: unknown, index: number) => part !== last.open[index];
      const isNextWork = place.isWorking && !last.isWorking;
      const hasMoved = place.page !== last.page || place.open.some(isNew) || isNextWork;
      // A running operation began without one, and what it closes at its end takes none of its own away.
      if (hasMoved && errorText === lastError && !state.get().busy) root.showError("");
      // That one medium was stored would mislead over the next one.
      if (place.open.some((part, index) => part && isNew(part, index))) showNotice("");
    }
    for (const store of [state, root.editor.state, root.releases.state, root.imports.state]) {
      store.subscribe(follow);
    }
  }

  function showNotice(noticeText: string): void {
    clearTimeout(noticeTimer);
    noticeTimer = setTimeout(() => state.set({ noticeText: "" }), NOTICE_TIME);
    state.set({ noticeText });
  }

  return { showError: (errorText) => state.set({ errorText }), showNotice, followPlace };
}

interface Place {
  page: AppPageId;
  /** The page does something long, so what went wrong before is over. */
  isWorking: boolean;
  /** All that is open over the page. */
  open: readonly unknown[];
}

function placeOf({ state, editor, releases, imports }: Root): Place {
  const { page, panelBusy, details, confirmation, repairReview, ...dialogs } = state.get();
  const { row, comparison } = releases.state.get();
  return {
    page,
    isWorking: panelBusy,
    open: [
      details?.id,
      editor.state.get().record?.id,
      row,
      comparison,
      confirmation?.type,
      repairReview,
      imports.state.get().preview?.file,
      dialogs.exitDialog,
      dialogs.demoOfferShown,
      dialogs.genreDialog,
      dialogs.sortDialog,
    ],
  };
}
