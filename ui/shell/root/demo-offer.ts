/** An empty collection is offered a hundred invented media, until the user answered or has media of their own. */
import type { MediaRecord } from "../../../records/record";
import { readStored, writeStored } from "../base/storage";
import type { PageStore } from "../store/page-store";
import type { Root } from "./types";

export interface DemoServices {
  store: PageStore;
  loadDemoExamples(): Promise<MediaRecord[]>;
}

const KEY = "kf-demo-offer-v1";
const ANSWERED = "answered";

export function isDemoOfferAnswered(): boolean {
  return readStored(KEY) === ANSWERED;
}

export function createDemoOffer(root: Root, { store, loadDemoExamples }: DemoServices) {
  function markDemoOfferAnswered(): void {
    writeStored(KEY, ANSWERED);
    root.state.set({ demoOfferAnswered: true, demoOfferShown: false });
  }

  /** To be asked whenever the state changed. */
  function reviewDemoOffer(): void {
    const { loaded, startFailure, page, items, demoOfferAnswered, demoOfferShown, panelBusy } =
      root.state.get();
    if (!loaded || startFailure || page === "player" || (demoOfferAnswered && !demoOfferShown)) return;
    if (items.length > 0) markDemoOfferAnswered();
    else if (page === "collection" && root.noEditRunning() && !panelBusy)
      root.state.set({ demoOfferShown: true });
  }

  async function storeExamples(): Promise<void> {
    const examples = await loadDemoExamples();
    const { items: replaces } = root.state.get();
    try {
      root.state.set({ items: await store.saveCollection(examples, { onlyIfEmpty: true, replaces }) });
    } catch (error) {
      const items = await store.loadCollection();
      if (items.length > 0) {
        root.state.set({ items });
        markDemoOfferAnswered();
      }
      throw error;
    }
    markDemoOfferAnswered();
    await root.refreshBackupStatus();
  }

  return {
    markDemoOfferAnswered,
    reviewDemoOffer,
    async loadDemoData() {
      if (!root.voice.pendingVoiceCancel()) await root.runBusyOperation(storeExamples);
    },
  };
}
