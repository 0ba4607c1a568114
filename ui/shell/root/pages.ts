/** The one way from page to page, and what a host's back action means. */
import { dialogTakesBack } from "../base/dialog";
import { type AppPageId, parentPage } from "./navigation";
import { isOccupied, type Root } from "./types";

/** Their work would meet a running edit. */
const PAGES_WITHOUT_EDIT: ReadonlySet<AppPageId> = new Set([
  "sync",
  "discogs-online",
  "exchange1020",
  "update1020",
]);

export function createPages(root: Root): Pick<Root, "navigateTo" | "handleBackRequest"> {
  function navigateTo(page: AppPageId): void {
    if (isOccupied(root.state.get()) || root.voice.pendingVoiceCancel()) return;
    if (root.imports.state.get().preview && page !== "import1010") {
      root.showError("Bitte zuerst die Importvorschau übernehmen oder abbrechen.");
      return;
    }
    if (PAGES_WITHOUT_EDIT.has(page) && !root.noEditRunning()) {
      root.showError("Bitte zuerst die laufende Bearbeitung beenden.");
      return;
    }
    if (page === root.state.get().page) goTo(page);
    else root.openChoices.leave(() => goTo(page));
  }

  function goTo(page: AppPageId): void {
    root.stopVoiceActivity();
    if (page === "player") root.state.set({ musicMode: "player" });
    if (page === "music") root.state.set({ musicMode: "management" });
    root.state.set({ page, details: undefined, repairReview: undefined });
    root.releases.leavePage();
    window.scrollTo(0, 0);
  }

  /** Closes what lies on top, or goes one page up; tells whether there was anything to do. */
  function goBack(): boolean {
    const { state, editor, search, releases } = root;
    const { busy, panelBusy, page, ...open } = state.get();
    const { record, step, unsavedDialog } = editor.state.get();
    const { comparison, row } = releases.state.get();
    if (panelBusy || root.voice.pendingVoiceCancel()) return true;
    if (open.genreDialog || open.sortDialog) {
      state.set({ genreDialog: false, sortDialog: false });
    } else if (search.state.get().searchModeChoice) {
      search.state.set({ searchModeChoice: undefined });
    } else if (unsavedDialog || open.exitDialog) {
      if (busy) return true;
      editor.state.set({ unsavedDialog: false });
      state.set({ exitDialog: false });
    } else if (open.confirmation) {
      if (!busy) state.set({ confirmation: undefined });
    } else if (open.repairReview) {
      if (!busy) root.openChoices.leave(() => state.set({ repairReview: undefined }));
    } else if (comparison) {
      if (!busy) releases.closeComparison();
    } else if (record) {
      const handle = editor.handle();
      if (handle) {
        handle.requestClose();
      } else if (step > 0) {
        root.stopVoiceActivity();
        editor.goToEditorStep((step - 1) as typeof step);
      } else {
        editor.requestEditorClose();
      }
    } else if (open.details || row) {
      state.set({ details: undefined });
      releases.closeReleaseDialog();
    } else if (!open.demoOfferShown) {
      if (page === "home") return false;
      navigateTo(parentPage(page));
    }
    return true;
  }

  return {
    navigateTo,
    handleBackRequest(back) {
      if (!back.defaultPrevented && !dialogTakesBack() && goBack()) back.preventDefault();
    },
  };
}
