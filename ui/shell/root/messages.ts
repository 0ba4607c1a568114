/** What went well is said for some seconds; what went wrong as long as one stays where it happened. */
import type { Root } from "./types";

const NOTICE_TIME = 6500;

export interface Messages extends Pick<Root, "showError" | "showNotice"> {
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
      const hasLeft = place.some((part, index) => part !== last[index]);
      if (hasLeft && errorText === lastError) root.showError("");
    }
    for (const store of [state, root.editor.state, root.releases.state, root.imports.state]) {
      store.subscribe(follow);
    }
  }

  return {
    showError: (errorText) => state.set({ errorText }),
    showNotice(noticeText) {
      clearTimeout(noticeTimer);
      noticeTimer = setTimeout(() => state.set({ noticeText: "" }), NOTICE_TIME);
      state.set({ noticeText });
    },
    followPlace,
  };
}

/** The page, and all that is open over it. */
function placeOf({ state, editor, releases, imports }: Root): readonly unknown[] {
  const { page, details, confirmation, repairReview, ...open } = state.get();
  const { row, comparison } = releases.state.get();
  return [
    page,
    details?.id,
    editor.state.get().record?.id,
    row,
    comparison,
    confirmation?.type,
    repairReview,
    imports.state.get().preview,
    open.exitDialog,
    open.demoOfferShown,
    open.genreDialog,
    open.sortDialog,
  ];
}
