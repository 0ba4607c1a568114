/** Exchanges the collection with a phone: by a file, or over the local network with this computer as the host. */
import { FileDown, FileUp, Wifi, WifiOff } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { errorCode, errorMessage } from "../../shared/errors";
import type { Language } from "../../shared/languages";
import { type LongText, withoutMark } from "../../shared/long-text";
import type { MediaRecord } from "../../ui/collection/rules/record";
import { exchangeRequest } from "../../ui/shell/base/exchange-requests";
import type { AppPreferences } from "../../ui/shell/preferences/preferences";
import type { Root } from "../../ui/shell/root/types";
import {
  type ExchangeTextKey,
  exchangeFailureTexts,
  translateExchangeText1020,
} from "../../ui/texts/exchange";
import { keyedText } from "../../ui/texts/read";
import { changeCollection } from "../change-collection";
import { ChangeLists } from "../sync/change-lists";
import { PreviewHeading, SyncConflicts } from "../sync-values";
import { usePanelTasks } from "../use-panel-tasks";
import {
  applyExchangeChoices,
  applyExchangePreview,
  buildExchangePayload,
  CHANGED,
  type ExchangePreview,
  previewExchangePayload,
  storeExchangeBase,
} from "./exchange-client";
import "./exchange-panel.css";

export interface ExchangePanelProps {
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

interface Address {
  name: string;
  address: string;
}

/** A preview, and the phone's packet that it was made from; nothing when it came from a file. */
type ShownPreview = ExchangePreview & { packet?: string };

const POLL_MS = 3000;

export function ExchangePanel1020(props: ExchangePanelProps) {
  const { lang, prefs, root, blocked, canApply, onApplied, onBusyChange } = props;
  const { store, exportTextFile, pickFileContent, translateText } = root;
  const text = (key: ExchangeTextKey) => translateExchangeText1020(lang, key);
  const failureText = (error: unknown) => `${text("failed")}: ${reasonOf(error, root, lang)}`;
  const tasks = usePanelTasks({ blocked, onBusyChange, failureText });
  const { run, busy, disabled, setMessage } = tasks;
  const [preview, setPreview] = useState<ShownPreview>();
  const [session, setSession] = useState<LanHostSession>();
  const [addresses, setAddresses] = useState<Address[]>([]);
  const [address, setAddress] = useState<string>();
  /** How many merges the phone has confirmed, as far as the user knows. */
  const toldConfirmed = useRef(0);

  useEffect(() => {
    exchangeRequest("lan", "addresses").then(
      (answer) => setAddresses((answer as { addresses: Address[] }).addresses),
      () => undefined,
    );
    return () => void exchangeRequest("lan", "close").catch(() => undefined);
  }, []);

  const saveFile = () =>
    run(async () => {
      const built = await buildExchangePayload(store);
      const name = `KF-Austausch-${new Date().toISOString().slice(0, 10)}.json`;
      await exportTextFile(name, built.payload, "application/json");
      await storeExchangeBase(store, built);
      setMessage(text("saved"));
    });

  const openFile = () =>
    run(async () => {
      const { content } = await pickFileContent();
      setPreview(await previewExchangePayload(store, withoutMark(content)));
    });

  const host = () =>
    run(async () => {
      const built = await buildExchangePayload(store);
      const chosen = address === undefined ? {} : { host: address };
      const started = await exchangeRequest("lan", "host", { payload: built.payload, ...chosen });
      toldConfirmed.current = 0;
      setSession(started as LanHostSession);
      await storeExchangeBase(store, built);
    });

  const stop = () =>
    run(async () => {
      await exchangeRequest("lan", "close");
      setSession(undefined);
      setPreview(undefined);
    });

  const showPacket = ({ id, payload }: PendingPackets["pending"][number]) =>
    run(async () => {
      try {
        setPreview({ ...(await previewExchangePayload(store, payload)), packet: id });
      } catch (error) {
        // The phone could hand in nothing else while this one waits.
        await exchangeRequest("lan", "reject", { id });
        throw error;
      }
    });

  /** Only a packet makes a task of it: the page's instructions stay, and nothing else has to wait. */
  async function lookForPacket({ expiresAt }: LanHostSession): Promise<void> {
    if (!tasks.isIdle()) return;
    const answer = await exchangeRequest("lan", "pending").catch(() => undefined);
    if (!answer || !tasks.isIdle()) return;
    const { states, pending, isOver } = answer as PendingPackets;
    const [packet] = pending;
    if (packet) return showPacket(packet);
    const confirmed = states.filter(({ acknowledged }) => acknowledged).length;
    // Said once: later messages are about something else.
    if (confirmed > toldConfirmed.current) setMessage(text("done"));
    else if (isOver || Date.now() >= expiresAt) {
      setSession(undefined);
      setMessage(translateText("Die WLAN-Sitzung ist abgelaufen."));
    }
    toldConfirmed.current = confirmed;
  }

  const isPolling = session !== undefined && preview === undefined && !disabled;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the timer starts anew only when looking starts anew
  useEffect(() => {
    if (!isPolling) return undefined;
    let looking = false;
    const timer = setInterval(async () => {
      if (looking) return;
      looking = true;
      await lookForPacket(session);
      looking = false;
    }, POLL_MS);
    return () => clearInterval(timer);
  }, [isPolling, session, lang]);

  const apply = (shown: ShownPreview) =>
    run(async () => {
      const change = async () => {
        const { items, payload } = await applyExchangePreview(store, shown, prefs, canApply);
        await onApplied(items);
        if (shown.packet) await exchangeRequest("lan", "commit", { id: shown.packet, payload });
      };
      await changeCollection(store, change, onApplied);
      setPreview(undefined);
      setMessage(text(shown.packet ? "waiting" : "done"));
    });

  const cancel = ({ packet }: ShownPreview) =>
    run(async () => {
      // A session that has ended has nothing left to refuse.
      if (packet) await exchangeRequest("lan", "reject", { id: packet }).catch(() => undefined);
      setPreview(undefined);
    });

  /** The choice shows at once; what follows from it may take a moment. */
  async function choose(shown: ShownPreview, key: string, side: "local" | "remote"): Promise<void> {
    const chosen = { ...shown, choices: { ...shown.choices, [key]: side } };
    setPreview(chosen);
    // Whoever has chosen again or gone on meanwhile sees that.
    const replace = (next: ShownPreview) => setPreview((current) => (current === chosen ? next : current));
    try {
      replace({ ...shown, ...(await applyExchangeChoices(store, shown, chosen.choices)) });
    } catch (error) {
      replace(shown);
      setMessage(failureText(error));
    }
  }

  const mayStart = !disabled && preview === undefined;
  return (
    <div className="exchange-panel">
      <header>
        <h2>KF ↔ DI-Z</h2>
        <p className="quiet">{text("note")}</p>
      </header>
      <p className="panel-state" role="status" data-field-id1988={tasks.message ? 3349 : undefined}>
        {busy && <span className="spinner" />}
        {busy ? translateText("Bitte warten …") : tasks.message}
      </p>
      {preview && (
        <section className="exchange-preview">
          <PreviewHeading>{text("preview")}</PreviewHeading>
          <ChangeLists
            changes={preview.counts}
            words={{ added: text("added"), edited: text("edited"), deleted: text("deleted") }}
          />
          <SyncConflicts
            conflicts={preview.conflicts}
            choices={preview.choices}
            titleOf={(conflict) => preview.conflicts.find(({ id }) => id === conflict.id)?.title}
            words={{
              deleted: text("deleted"),
              on: translateText("Ja"),
              off: translateText("Nein"),
              local: text("local"),
              remote: text("remote"),
            }}
            numbers={{ local: { side: 3350, button: 3351 }, remote: { side: 3352, button: 3353 } }}
            disabled={busy}
            onChoose={(key, side) => choose(preview, key, side)}
          />
          <div className="row sync-decision">
            <button
              type="button"
              className="primary"
              data-field-id1988="3354"
              disabled={disabled || preview.conflicts.some(({ key }) => !Object.hasOwn(preview.choices, key))}
              onClick={() => apply(preview)}
            >
              {text("apply")}
            </button>
            <button type="button" data-field-id1988="3355" disabled={busy} onClick={() => cancel(preview)}>
              {text("cancel")}
            </button>
          </div>
        </section>
      )}
      <div className="exchange-ways">
        <section className="stack">
          <h3>{translateText("WLAN")}</h3>
          {session ? (
            <dl className="exchange-session" data-field-id1988="3341">
              <dt>{text("address")}</dt>
              <dd>{session.url}</dd>
              <dt>{text("code")}</dt>
              <dd>
                <b>{session.code}</b>
              </dd>
            </dl>
          ) : null}
          <p className="quiet">{text("network")}</p>
          {addresses.length > 1 && (
            <label className="field exchange-address" data-field-id1988="3338">
              {text("address")}
              <select
                data-field-id1988="3339"
                value={address ?? addresses[0]?.address}
                disabled={busy || session !== undefined}
                onChange={({ target }) => setAddress(target.value)}
              >
                {addresses.map((entry) => (
                  <option key={entry.address} value={entry.address} data-field-key1988={entry.address}>
                    {entry.name} · {entry.address}
                  </option>
                ))}
              </select>
            </label>
          )}
          <div className="row">
            {session ? (
              <button type="button" data-field-id1988="3342" disabled={busy} onClick={stop}>
                <WifiOff aria-hidden />
                {text("stop")}
              </button>
            ) : (
              <button
                type="button"
                className={preview ? undefined : "primary"}
                data-field-id1988="3340"
                disabled={!mayStart}
                onClick={host}
              >
                <Wifi aria-hidden />
                {text("host")}
              </button>
            )}
          </div>
        </section>
        <section className="stack">
          <h3>{translateText("Datei")}</h3>
          <div className="row">
            <button type="button" data-field-id1988="3336" disabled={!mayStart} onClick={saveFile}>
              <FileDown aria-hidden />
              {text("save")}
            </button>
            <button type="button" data-field-id1988="3337" disabled={!mayStart} onClick={openFile}>
              <FileUp aria-hidden />
              {text("open")}
            </button>
          </div>
          <p className="quiet small">{text("attachments")}</p>
        </section>
      </div>
    </div>
  );
}

const UNREADABLE: Readonly<Record<string, string>> = {
  aborted: "aborted",
  "Different collection scope or unknown file format": "scope",
  "Unsupported collection sync format": "scope",
  "Sync checksum mismatch": "damaged",
};

/** What the check of a medium says of it. */
const UNSOUND = /^(Invalid|Private local state)/;

function reasonOf(error: unknown, { translateText }: Pick<Root, "translateText">, lang: Language): string {
  const message = errorMessage(error);
  // What isn't even JSON is some other file.
  const key =
    error instanceof SyntaxError ? "scope" : UNSOUND.test(message) ? "damaged" : UNREADABLE[message];
  if (key) return keyedText(exchangeFailureTexts, lang, key);
  if (/too large$/.test(message)) return translateText("Datei ist zu groß");
  // The file was read so long ago that the merge has forgotten it.
  return translateText(errorCode(error) === "stale" ? CHANGED : message);
}
