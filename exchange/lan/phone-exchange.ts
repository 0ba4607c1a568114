/** The way of an exchange with the phone: by a file, or over the local network with this computer as the host. */

import { UnsoundMediumError } from "../../documents/medium-line";
import type { MediaRecord } from "../../records/record";
import type { AppPreferences } from "../../records/settings/preferences";
import { errorCode, errorMessage, FILE_NOT_READ, FILE_TOO_LARGE, isAborted } from "../../shared/errors";
import { type ExchangeFailure, exchangeFailure } from "../../shared/exchange-failures";
import type { Language } from "../../shared/languages";
import { type LongText, withoutMark } from "../../shared/long-text";
import { type ExchangeTextKey, exchangeFailureTexts, translateExchangeText1020 } from "../../texts/exchange";
import { exchangeHints } from "../../texts/exchange-hints";
import { keyedText } from "../../texts/read";
import { withColon } from "../../texts/with-colon";
import { exchangeRequest } from "../../ui/shell/base/exchange-requests";
import { createStore, type Store } from "../../ui/shell/base/store";
import type { Root } from "../../ui/shell/root/types";
import { COLLECTION_CHANGED, PREVIEW_RENEWED } from "../../ui/shell/store/stored-collection";
import { changeCollection } from "../change-collection";
import { chooseSide, createPanelTasks, type PanelTasks } from "../panel-tasks";
import { settingsFailure } from "../settings-failure";
import {
  applyExchangeChoices,
  applyExchangePreview,
  buildExchangePayload,
  type ExchangePreview,
  previewExchangePayload,
  renewExchangePreview,
  storeExchangeBase,
} from "./exchange-client";

export interface PhoneExchangeOptions {
  lang: Language;
  prefs: AppPreferences;
  root: Pick<
    Root,
    "store" | "exportTextFile" | "pickFileContent" | "translateText" | "openChoices" | "showNotice"
  >;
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
  /** Too many wrong codes came: the shown one no longer works. */
  isLocked?: true;
}

interface LanAddress {
  name: string;
  address: string;
}

/** A preview, and the phone's packet that it was made from; nothing when it came from a file. */
type ShownPreview = ExchangePreview & { packet?: string };

interface PhoneExchangeState {
  preview: ShownPreview | undefined;
  session: LanHostSession | undefined;
  /** Of this computer in private networks. */
  addresses: readonly LanAddress[];
  /** The chosen one; the first when absent. */
  address: string | undefined;
}

interface PhoneExchange {
  readonly state: Store<PhoneExchangeState>;
  readonly tasks: PanelTasks;
  /** A session ends when the returned function is called. */
  open(): () => void;
  saveFile(): Promise<void>;
  openFile(): Promise<void>;
  host(): Promise<void>;
  stop(): void;
  choose(key: string, side: "local" | "remote"): Promise<void>;
  apply(): Promise<void>;
  cancel(): void;
}

const POLL_MS = 3000;

/** The options are those of the moment. */
export function createPhoneExchange(options: () => PhoneExchangeOptions): PhoneExchange {
  const { store, exportTextFile, pickFileContent, translateText, openChoices, showNotice } = options().root;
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
    failureText: (error) => `${withColon(text("failed"))} ${reasonOf(error, translateText, options().lang)}`,
  });
  const { run, say, isIdle } = tasks;
  /** A task that ends the preview, and so the choices in it. */
  const runAnew = (task: () => Promise<void>) => openChoices.leave(() => void run(task));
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
    if (addresses.length === 0) {
      throw exchangeFailure("no-network", "Keine private WLAN-/LAN-Adresse vorhanden.");
    }
    const built = await buildExchangePayload(store);
    const { address } = state.get();
    // The chosen network may have gone since.
    const chosen = addresses.some((entry) => entry.address === address) ? { host: address } : {};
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
    const { states, pending, isOver, isLocked } = answer as PendingPackets;
    const [packet] = pending;
    if (packet) return run(() => showPacket(packet));
    const confirmed = states.filter(({ acknowledged }) => acknowledged).length;
    // Said once: later messages are about something else.
    if (confirmed > toldConfirmed) say(text("done"));
    else if (isOver || isLocked || Date.now() >= session.expiresAt) {
      state.set({ session: undefined });
      const help = keyedText(exchangeHints, options().lang, "locked", { host: text("host") });
      say(`${translateText("Die WLAN-Sitzung ist abgelaufen.")}${isLocked ? `\n${help}` : ""}`, "plain");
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
        if (state.get().session) showNotice(keyedText(exchangeHints, options().lang, "left"));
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
      runAnew(async () => {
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
        await changeCollection(store, change, onApplied).catch(async (error) => {
          if (errorMessage(error) !== COLLECTION_CHANGED) throw error;
          state.set({ preview: { ...preview, ...(await renewExchangePreview(store, preview)) } });
          throw new Error(PREVIEW_RENEWED);
        });
        state.set({ preview: undefined });
        say(text(preview.packet ? "waiting" : "done"));
      }),
    cancel: () =>
      runAnew(async () => {
        const packet = state.get().preview?.packet;
        // A session that has ended has nothing left to refuse.
        if (packet) await exchangeRequest("lan", "reject", { id: packet }).catch(() => undefined);
        state.set({ preview: undefined });
      }),
  };
}

/** What is said of a failure, and what helps. Without words of the page's own, the message says it. */
interface Advice {
  reason?: string;
  german?: string;
  hint: string;
}

const ADVICE: Readonly<Record<ExchangeFailure | "unreadable", Advice>> = {
  "other-collection": { reason: "scope", hint: "again" },
  damaged: { reason: "damaged", hint: "again" },
  "too-large": { german: FILE_TOO_LARGE, hint: "large" },
  "unsound-medium": { reason: "unsound", hint: "unsound" },
  worn: { reason: "worn", hint: "worn" },
  "no-network": { hint: "network" },
  "session-over": { hint: "over" },
  unreadable: { hint: "again" },
};

function adviceFor(error: unknown): Advice | undefined {
  const message = errorMessage(error);
  if (message === FILE_NOT_READ) return ADVICE.unreadable;
  if (message === FILE_TOO_LARGE) return ADVICE["too-large"];
  // What isn't even JSON is some other file.
  const code = error instanceof SyntaxError ? "other-collection" : (errorCode(error) ?? "");
  return Object.hasOwn(ADVICE, code) ? ADVICE[code as keyof typeof ADVICE] : undefined;
}

function reasonOf(error: unknown, translateText: Root["translateText"], lang: Language): string {
  const message = errorMessage(error);
  const reasonFor = (key: string) => keyedText(exchangeFailureTexts, lang, key);
  if (isAborted(error)) return reasonFor("aborted");
  const advice = adviceFor(error);
  if (!advice) {
    // The file was read so long ago that the merge has forgotten it.
    const german = errorCode(error) === "stale" ? COLLECTION_CHANGED : message;
    return settingsFailure(error, lang) ?? translateText(german);
  }
  const { reason, german = message, hint } = advice;
  const medium = error instanceof UnsoundMediumError ? error.medium : undefined;
  const host = translateExchangeText1020(lang, "host");
  const help = keyedText(exchangeHints, lang, hint, { host, medium });
  return `${reason ? reasonFor(reason) : translateText(german)}\n${help}`;
}
