/** Puts the root together: its state, and the services that change it. */
import { errorMessage, isAborted } from "../../../shared/errors";
import { CULTURES } from "../../../shared/languages";
import { createTranslateText } from "../../../texts/translate";
import type { PrintHtmlDocument } from "../base/print-transport";
import { createStore } from "../base/store";
import type { Voice } from "../base/voice";
import { readPreferences } from "../preferences/stored-preferences";
import { createAnnouncements } from "./announcements";
import { type BackupServices, createBackups } from "./backups";
import { type CollectionServices, createCollection } from "./collection";
import { createDemoOffer, type DemoServices, isDemoOfferAnswered } from "./demo-offer";
import { createEditor } from "./editor";
import { isEditRunning } from "./edits";
import { createExit } from "./exit";
import { createGuidedEntry } from "./guided-entry";
import { createImports, type ImportsOptions } from "./imports";
import { createMessages } from "./messages";
import { createOpenChoices } from "./open-choices";
import { createPages } from "./pages";
import { createPreferences } from "./preferences";
import { createRecordTexts } from "./record-texts";
import { createReleases } from "./releases";
import { createSearch } from "./search";
import { isOccupied, type Root, type RootState } from "./types";
import { createVoiceTurns } from "./voice-turns";

export interface RootServices extends CollectionServices, DemoServices, BackupServices, ImportsOptions {
  voice: Voice;
  exportBinaryFile: Root["exportBinaryFile"];
  printHtmlDocument: PrintHtmlDocument;
}

export function createRoot(services: RootServices): Root {
  const { voice } = services;
  const state = createStore(initialState(voice));
  // The services call each other, so each gets the root before it is complete and uses it only when it is called.
  const root = { state, voice } as Root;
  const { followPlace, ...messages } = createMessages(root);

  const language = () => state.get().preferences.lang;
  const { loadOnce, ...collection } = createCollection(root, services);
  const { reviewDemoOffer, ...demoOffer } = createDemoOffer(root, services);
  const { applyPreferences, ...preferences } = createPreferences(root);
  const { resumeExit, ...exit } = createExit(root);

  async function runBusyOperation(task: () => Promise<void>): Promise<void> {
    if (isOccupied(state.get())) return;
    // That the last one went well would seem to be said of this one, which may fail or be cancelled.
    state.set({ busy: true, errorText: "", noticeText: "" });
    try {
      await task();
    } catch (error) {
      if (!isAborted(error)) state.set({ errorText: errorMessage(error) });
    } finally {
      state.set({ busy: false });
    }
  }

  async function runPrintJob(...document: Parameters<PrintHtmlDocument>): Promise<void> {
    if (isOccupied(state.get())) throw new Error(members.translateText("Bitte warten …"));
    state.set({ busy: true, noticeText: "" });
    try {
      await services.printHtmlDocument(...document);
    } finally {
      state.set({ busy: false });
    }
  }

  function start(): () => void {
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener("kf-window-close", exit.requestExit, { signal });
    window.addEventListener("kf-back", root.handleBackRequest, { signal });
    window.addEventListener(
      "kf-voice-goodie",
      () => {
        const voiceEnabled = voice.isVoiceEnabled1010();
        if (!voiceEnabled) root.stopVoiceActivity();
        state.set({ voiceEnabled });
      },
      { signal },
    );
    // A long list takes a while to become a file, long after the dialog that asked for its name.
    window.addEventListener(
      "kf-print-started",
      ({ detail }) => {
        if (detail.saved) members.showNotice(`${members.translateText("Gespeichert")} · PDF`);
      },
      { signal },
    );
    const forget = [state, root.editor.state].map(({ subscribe }) => subscribe(followState));
    followState();
    // Thousands of covers are read to be proven, and the media come first.
    void loadOnce().then(root.releases.loadLocalCovers);
    return () => {
      listening.abort();
      for (const stop of forget) stop();
    };
  }

  /** What follows from the state whoever changed it. */
  function followState(): void {
    applyPreferences();
    reviewDemoOffer();
    resumeExit();
  }

  const members: Omit<Root, "editor" | "texts" | "announcements" | "search" | "imports" | "releases"> = {
    state,
    voice,
    store: services.store,
    openChoices: createOpenChoices(),
    language,
    locale: () => CULTURES[language()],
    translateText: createTranslateText(language),
    exportTextFile: services.exportTextFile,
    exportBinaryFile: services.exportBinaryFile,
    pickFileContent: services.pickFileContent,
    runPrintJob,
    ...messages,
    runBusyOperation,
    ...collection,
    ...createBackups(root, services),
    ...demoOffer,
    ...preferences,
    ...exit,
    ...createPages(root),
    ...createVoiceTurns(root),
    ...createGuidedEntry(root),
    openDetails(details) {
      state.set({ details });
      if (state.get().preferences.autoSpeak) void root.announcements.announceLocation(details);
    },
    noEditRunning() {
      const { busy, confirmation } = state.get();
      const isImporting = root.imports.state.get().preview !== undefined;
      return !isEditRunning(root) && !busy && !confirmation && !isImporting;
    },
    start,
  };
  Object.assign(root, members);
  const editor = createEditor({
    ...members,
    voiceCancelPending: () => voice.pendingVoiceCancel() !== undefined,
  });
  const texts = createRecordTexts(root);
  const announcements = createAnnouncements(root, texts);
  Object.assign(root, { editor, texts, announcements });
  Object.assign(root, {
    search: createSearch(root, announcements),
    imports: createImports(root, services),
    releases: createReleases(root, services.store),
  });
  followPlace();
  return root;
}

function initialState(voice: Voice): RootState {
  return {
    page: "player",
    musicMode: "player",
    musicRequest: undefined,
    items: [],
    loaded: false,
    startFailure: "",
    backupStatus: undefined,
    coverMap: {},
    panelBusy: false,
    demoOfferShown: false,
    demoOfferAnswered: isDemoOfferAnswered(),
    voiceEnabled: voice.isVoiceEnabled1010(),
    preferences: readPreferences(),
    busy: false,
    errorText: "",
    noticeText: "",
    closing: false,
    listening: false,
    spokenQuestion: "",
    details: undefined,
    exitDialog: false,
    confirmation: undefined,
    repairReview: undefined,
    backupScope: undefined,
    exportWithTracks: false,
    genreDialog: false,
    sortDialog: false,
    crestDialog: false,
    statisticsTab: "overview",
    helpLevel: 0,
  };
}
