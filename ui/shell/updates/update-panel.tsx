/** Finds and installs a newer program, and goes back to an older one. */
import { CircleArrowUp, RefreshCw } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { errorCode, errorMessage, UPDATE_LOADED } from "../../../shared/errors";
import { objectOf } from "../../../shared/json";
import { CULTURES, type Language } from "../../../shared/languages";
import { translateExchangeText1020 } from "../../../texts/exchange";
import { keyedText } from "../../../texts/read";
import { programStateTexts, updateTexts1020 } from "../../../texts/updates";
import { whatsNewTitles } from "../../../texts/whats-new";
import { formatMegabytes } from "../base/format-megabytes";
import { ManualLink, useRelease } from "../help/manual-links";
import { updateFailureText } from "./failure-text";
import { ProgramStates } from "./program-states";
import { type Message, Status } from "./status";
import {
  checkForUpdate1020,
  installUpdate1020,
  isLoading,
  type PackageProgress,
  readUpdatePreferences1020,
  setAutomaticUpdates1020,
  updateStore1020,
  useUpdateStore1020,
} from "./update-store";
import "./update-panel.css";
import { withColon } from "../../../texts/with-colon";

interface UpdatePanelProps {
  lang: Language;
  blocked: boolean;
  onBusyChange(busy: boolean): void;
  /** Makes the data ready for an earlier program. */
  beforeGoingBack(): Promise<unknown>;
}

export function UpdatePanel1020({ lang, blocked, onBusyChange, beforeGoingBack }: UpdatePanelProps) {
  const store = useUpdateStore1020();
  const { automatic, preferencesReady, checking, result, progress } = store;
  const [message, setMessage] = useState<Message>();
  const [acting, setActing] = useState<"check" | "install" | "states">();
  const [isStoring, setStoring] = useState(false);
  const [isAnswered, setAnswered] = useState(false);
  const isActing = useRef(false);
  const text = (key: string) => keyedText(updateTexts1020, lang, key);
  const failure = (error: unknown): Message => ({
    kind: "danger",
    text: `${withColon(translateExchangeText1020(lang, "failed"))} ${updateFailureText(lang, error)}`,
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: It is read once.
  useEffect(() => {
    readUpdatePreferences1020().catch((error) => setMessage(failure(error)));
  }, []);

  async function act(action: "check" | "install" | "states", task: () => Promise<void>): Promise<void> {
    if (isActing.current || blocked) return;
    isActing.current = true;
    setMessage(undefined);
    setActing(action);
    onBusyChange(true);
    try {
      await task();
    } catch (error) {
      setMessage(failure(error));
    } finally {
      isActing.current = false;
      setActing(undefined);
      onBusyChange(false);
    }
  }

  async function setAutomatic(enabled: boolean): Promise<void> {
    setStoring(true);
    try {
      await setAutomaticUpdates1020(enabled);
    } catch (error) {
      setMessage(failure(error));
    } finally {
      setStoring(false);
    }
  }

  const check = () =>
    act("check", async () => {
      setAnswered(false);
      await checkForUpdate1020();
    });
  const install = () =>
    act("install", async () => {
      try {
        if (objectOf(await installUpdate1020()).state !== "restarting") return;
        setAnswered(true);
        setMessage({ kind: "good", text: translateExchangeText1020(lang, "restarting") });
      } catch (error) {
        // On a slow line the package comes when nobody waits for it any more: then the page says so.
        const isLoaded = errorMessage(error) === UPDATE_LOADED;
        const isOnItsWay = errorCode(error) === "timeout" && isLoading(updateStore1020.get());
        if (!isLoaded && !isOnItsWay) throw error;
      }
    });

  const loads = isLoading(store);
  const waits = acting !== undefined || checking || blocked;
  const isRepair = result?.status === "current";
  const installLabel =
    isAnswered || (store.loaded && !loads)
      ? translateExchangeText1020(lang, "install")
      : isRepair
        ? keyedText(programStateTexts, lang, "repair")
        : text("download");
  const status = message ?? statusOf(store, lang);

  return (
    <div className="update-panel stack">
      <header className="row spread">
        <h2>{text("title")}</h2>
        <ReleaseNotes lang={lang} />
      </header>
      <section className="card">
        <div>
          <label className="choice" data-field-id1988="3878">
            <input
              type="checkbox"
              data-field-id1988="3879"
              checked={automatic}
              disabled={!preferencesReady || isStoring || acting !== undefined || blocked}
              onChange={({ currentTarget }) => setAutomatic(currentTarget.checked)}
            />
            {text("automatic")}
          </label>
          <p className="quiet">{text("note")}</p>
        </div>
        <div className="row">
          <button
            type="button"
            className={result?.available ? undefined : "primary"}
            data-field-id1988="3880"
            disabled={waits}
            onClick={check}
          >
            {checking ? <span className="spinner" /> : <RefreshCw aria-hidden />}
            {checking ? "…" : translateExchangeText1020(lang, "update")}
          </button>
        </div>
        {loads || acting === "install" ? (
          <Loading label={text("downloading")} progress={progress} lang={lang} />
        ) : (
          status && <Status {...status} fieldId="3881" />
        )}
        {(result?.available || isRepair) && (
          <div className="row">
            <button
              type="button"
              className={result?.available ? "primary" : undefined}
              data-field-id1988="3882"
              disabled={waits || loads}
              onClick={install}
            >
              {acting === "install" ? <span className="spinner" /> : <CircleArrowUp aria-hidden />}
              {installLabel}
            </button>
          </div>
        )}
      </section>
      <ProgramStates
        lang={lang}
        disabled={isStoring || waits || loads}
        run={(task) => act("states", task)}
        beforeGoingBack={beforeGoingBack}
      />
    </div>
  );
}

function statusOf(
  { checking, error, isErrorQuiet, loaded, result }: ReturnType<typeof useUpdateStore1020>,
  lang: Language,
) {
  const exchange = (key: "failed" | "available" | "current") => translateExchangeText1020(lang, key);
  const text = (key: string) => keyedText(updateTexts1020, lang, key);
  if (checking) return { kind: "plain", text: text("checking") } as const;
  if (error && isErrorQuiet) return { kind: "plain", text: updateFailureText(lang, error) } as const;
  if (error)
    return {
      kind: "danger",
      text: `${withColon(exchange("failed"))} ${updateFailureText(lang, error)}`,
    } as const;
  if (!result) return undefined;
  if (loaded) return { kind: "good", text: text("loaded") } as const;
  if (result.available)
    return { kind: "plain", text: `${withColon(exchange("available"))} ${result.version}` } as const;
  if (result.status === "server_older") return { kind: "plain", text: text("older") } as const;
  return { kind: "good", text: exchange("current") } as const;
}

interface LoadingProps {
  label: string;
  progress: PackageProgress | undefined;
  lang: Language;
}

function Loading({ label, progress, lang }: LoadingProps) {
  const { received = 0, total = 0, state } = progress ?? {};
  return (
    <div className="update-progress" role="status" data-field-id1988="3881">
      <span>{label}</span>
      {state === "downloading" && (
        <span className="quiet number">
          {formatMegabytes(received, CULTURES[lang])} / {formatMegabytes(total, CULTURES[lang])}
        </span>
      )}
      <progress aria-label={label} {...(state === "downloading" && { value: received, max: total })} />
    </div>
  );
}

/** What is new in the program that runs. */
function ReleaseNotes({ lang }: { lang: Language }) {
  const release = useRelease();
  if (!release) return null;
  return (
    <ManualLink id={3097} itemKey="Updatehtml" lang={lang} name={`${release}-Update`} type="html">
      {whatsNewTitles(release)[lang]}
    </ManualLink>
  );
}
