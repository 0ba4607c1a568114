/** The way of an exchange with the phone: by a file, or over the local network with this computer as the host. */
import { errorCode, errorMessage } from "../../shared/errors";
import type { Language } from "../../shared/languages";
import { type LongText, withoutMark } from "../../shared/long-text";
import type { MediaRecord } from "../../ui/collection/rules/record";
import { exchangeRequest } from "../../ui/shell/base/exchange-requests";
import { createStore, type Store } from "../../ui/shell/base/store";
import type { AppPreferences } from "../../ui/shell/preferences/preferences";
import type { Root } from "../../ui/shell/root/types";
import {
  type ExchangeTextKey,
  exchangeFailureTexts,
  translateExchangeText1020,
} from "../../ui/texts/exchange";
import { keyedText } from "../../ui/texts/read";
import { changeCollection } from "../change-collection";
import { chooseSide, createPanelTasks, type PanelTasks } from "../panel-tasks";
import {
  applyExchangeChoices,
  applyExchangePreview,
  buildExchangePayload,
  CHANGED,
  type ExchangePreview,
  previewExchangePayload,
  storeExchangeBase,
} from "./exchange-client";

export interface PhoneExchangeOptions {
  lang: Language;
  prefs: AppPreferences;
  root: Pick<Root, "store" | "exportTextFile" | "pickFileContent" | "translateText">;
  blocked: boolean;
  canApply(): boolean;
  onApplied(items: readonly MediaRecord[]): Promise<void>;
  onBusyChange(busy: boolean): void;
}

interface LanHostSession {
  url: string;
  code: string;
  expiresAt: number;
}

interface PendingPackets {
  states: { acknowledged: boolean }[];
  pending: { id: string; payload: LongText }[];
  /** The session ended before its time. */
  isOver?: true;
}

export interface LanAddress {
  name: string;
  address: string;
}

/** A preview, and the phone's packet that it was made from; nothing when it came from a file. */
type ShownPreview = ExchangePreview & { packet?: string };

export interface PhoneExchangeState {
  preview: ShownPreview | undefined;
  session: LanHostSession | undefined;
  /** Of this computer in private networks. */
  addresses: readonly LanAddress[];
  /** The chosen one; the first when absent. */
  address: string | undefined;
}

export interface PhoneExchange {
  readonly state: Store<PhoneExchangeState>;
  readonly tasks: PanelTasks;
  /** A session ends when the returned function is called. */
  open(): () => void;
  saveFile(): Promise<void>;
  openFile(): Promise<void>;
  host(): Promise<void>;
  stop(): Promise<void>;
  choose(key: string, side: "local" | "remote"): Promise<void>;
  apply(): Promise<void>;
  cancel(): Promise<void>;
}

const POLL_MS = 3000;

/** The options are those of the moment. */
export function createPhoneExchange(options: () => PhoneExchangeOptions): PhoneExchange {
  const { store, exportTextFile, pickFileContent, translateText } = options().root;
  const state = createStore<PhoneExchangeState>({
    preview: undefined,
    session: undefined,
    addresses: [],
    address: undefined,
  });
  const text = (key: ExchangeTextKey) => translateExchangeText1020(options().lang, key);
  const tasks = createPanelTasks({
    isBlocked: () => options().blocked,
    onBusyChange: (busy) => options().onBusyChange(busy),
    failureText: (error) => `${text("failed")}: ${reasonOf(error, translateText, options().lang)}`,
  });
  const { run, say, isIdle } = tasks;
  /** How many merges the phone has confirmed, as far as the user knows. */
  let toldConfirmed = 0;

  async function findAddresses(): Promise<readonly LanAddress[]> {
    const { addresses } = (await exchangeRequest("lan", "addresses")) as { addresses: LanAddress[] };
    state.set({ addresses });
    return addresses;
  }

  async function startSession(): Promise<void> {
    // Without a network there is no need to gather the whole collection first.
    const addresses = await findAddresses();
    if (addresses.length === 0) throw new Error("Keine private WLAN-/LAN-Adresse vorhanden.");
    const built = await buildExchangePayload(store);
    const { address } = state.get();
    const chosen = address === undefined ? {} : { host: address };
    const started = await exchangeRequest("lan", "host", { payload: built.payload, ...chosen });
    toldConfirmed = 0;
    state.set({ session: started as LanHostSession });
    await storeExchangeBase(store, built);
  }

  async function showPacket({ id, payload }: PendingPackets["pending"][number]): Promise<void> {
    try {
      state.set({ preview: { ...(await previewExchangePayload(store, payload)), packet: id } });
    } catch (error) {
      // The phone could hand in nothing else while this one waits.
      await exchangeRequest("lan", "reject", { id });
      throw error;
    }
  }

  /** Only a packet makes a task of it: the page's instructions stay, and nothing else has to wait. */
  async function lookForPacket(): Promise<void> {
    const isWaiting = () => isIdle() && state.get().session && !state.get().preview;
    if (!isWaiting()) return;
    const answer = await exchangeRequest("lan", "pending").catch(() => undefined);
    const { session } = state.get();
    if (!answer || !session || !isWaiting()) return;
    const { states, pending, isOver } = answer as PendingPackets;
    const [packet] = pending;
    if (packet) return run(() => showPacket(packet));
    const confirmed = states.filter(({ acknowledged }) => acknowledged).length;
    // Said once: later messages are about something else.
    if (confirmed > toldConfirmed) say(text("done"));
    else if (isOver || Date.now() >= session.expiresAt) {
      state.set({ session: undefined });
      say(translateText("Die WLAN-Sitzung ist abgelaufen."), "plain");
    }
    toldConfirmed = confirmed;
  }

  return {
    state,
    tasks,
    open() {
      const close = tasks.open();
      findAddresses().catch(() => undefined);
      let isLooking = false;
      const timer = setInterval(async () => {
        if (isLooking) return;
        isLooking = true;
        await lookForPacket();
        isLooking = false;
      }, POLL_MS);
      return () => {
        clearInterval(timer);
        close();
        exchangeRequest("lan", "close").catch(() => undefined);
      };
    },

    saveFile: () =>
      run(async () => {
        const built = await buildExchangePayload(store);
        const name = `KF-Austausch-${new Date().toISOString().slice(0, 10)}.json`;
        await exportTextFile(name, built.payload, "application/json");
        await storeExchangeBase(store, built);
        say(text("saved"));
      }),
    openFile: () =>
      run(async () => {
        const { content } = await pickFileContent();
        state.set({ preview: await previewExchangePayload(store, withoutMark(content)) });
      }),
    host: () => run(startSession),
    stop: () =>
      run(async () => {
        await exchangeRequest("lan", "close");
        state.set({ session: undefined, preview: undefined });
      }),

    choose: (key, side) => {
      const rebuild = async (shown: ShownPreview, choices: ShownPreview["choices"]) => ({
        ...shown,
        ...(await applyExchangeChoices(store, shown, choices)),
      });
      return chooseSide({ state, rebuild, fail: tasks.fail }, key, side);
    },
    apply: () =>
      run(async () => {
        const { preview } = state.get();
        if (!preview) return;
        const { prefs, canApply, onApplied } = options();
        const change = async () => {
          const { items, payload } = await applyExchangePreview(store, preview, prefs, canApply);
          await onApplied(items);
          if (preview.packet) await exchangeRequest("lan", "commit", { id: preview.packet, payload });
        };
        await changeCollection(store, change, onApplied);
        state.set({ preview: undefined });
        say(text(preview.packet ? "waiting" : "done"));
      }),
    cancel: () =>
      run(async () => {
        const packet = state.get().preview?.packet;
        // A session that has ended has nothing left to refuse.
        if (packet) await exchangeRequest("lan", "reject", { id: packet }).catch(() => undefined);
        state.set({ preview: undefined });
      }),
  };
}

const UNREADABLE: Readonly<Record<string, string>> = {
  aborted: "aborted",
  "Different collection scope or unknown file format": "scope",
  "Unsupported collection sync format": "scope",
  "Sync checksum mismatch": "damaged",
};

/** What the check of a medium says of it. */
const UNSOUND = /^(Invalid|Private local state)/;

function reasonOf(error: unknown, translateText: Root["translateText"], lang: Language): string {
  const message = errorMessage(error);
  // What isn't even JSON is some other file.
  const key =
    error instanceof SyntaxError ? "scope" : UNSOUND.test(message) ? "damaged" : UNREADABLE[message];
  if (key) return keyedText(exchangeFailureTexts, lang, key);
  if (/too large$/.test(message)) return translateText("Datei ist zu groß");
  // The file was read so long ago that the merge has forgotten it.
  return translateText(errorCode(error) === "stale" ? CHANGED : message);
}
