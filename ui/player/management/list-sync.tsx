/** Lets favourites and playlists travel between computers in a folder that OneDrive keeps in step. */
import { CircleAlert, CircleCheck, FolderSync, RefreshCw } from "lucide-react";
import { useEffect, useState } from "react";
import type { ListSyncStatus } from "../../../shared/music";
import { oneDriveListSyncTexts } from "../../../texts/music/list-sync";
import { keyedText } from "../../../texts/read";
import { requestMusic1500 } from "../request";

interface ListSyncProps {
  lang: string;
  disabled: boolean;
  /** The lists in the library may be others now. */
  onApplied(): void;
}

const errorTexts: Readonly<Record<string, string>> = {
  list_unavailable: "unavailable",
  list_conflict: "conflict",
  list_format: "format",
};

export function OneDriveListSync({ disabled, lang, onApplied }: ListSyncProps) {
  const [status, setStatus] = useState<ListSyncStatus>();
  const [panelBusy, setPanelBusy] = useState(false);
  const [requestFailed, setRequestFailed] = useState(false);
  const [syncDone, setSyncDone] = useState(false);
  const text = (key: string) => keyedText(oneDriveListSyncTexts, lang, key);

  useEffect(() => {
    const gone = new AbortController();
    requestMusic1500("oneDriveListSync", { operation: "status" }, gone.signal).then(setStatus, () => {
      if (!gone.signal.aborted) setRequestFailed(true);
    });
    return () => gone.abort();
  }, []);

  async function run(operation: "enable" | "sync" | "disable"): Promise<void> {
    setPanelBusy(true);
    setRequestFailed(false);
    setSyncDone(false);
    try {
      const answer = await requestMusic1500("oneDriveListSync", { operation });
      setStatus(answer);
      setSyncDone(operation === "sync" && answer.error === null);
      if (operation !== "disable" && answer.enabled) onApplied();
    } catch {
      setRequestFailed(true);
    } finally {
      setPanelBusy(false);
    }
  }

  const failure = requestFailed ? "unavailable" : status?.error && errorTexts[status.error];
  const counts = [
    ["pending", status?.pending],
    ["unresolved", status?.unresolved],
    ["localOnly", status?.localOnlyPlaylists],
  ] as const;
  return (
    <fieldset
      className="list-sync source-group"
      data-field-id1988={3888}
      disabled={disabled || panelBusy || !status}
      aria-busy={panelBusy}
    >
      <legend data-field-id1988={3889}>{text("title")}</legend>
      {status?.enabled && (
        <>
          <code>{status.folder}</code>
          <p className="quiet">{text("waiting")}</p>
        </>
      )}
      {status && !status.enabled && status.folder !== null && (
        <>
          <code>{status.folder}</code>
          <p className="quiet">{text("anew")}</p>
        </>
      )}
      <div className="row">
        {status?.enabled ? (
          <>
            <button type="button" data-field-id1988={3890} onClick={() => void run("sync")}>
              <RefreshCw aria-hidden />
              {text("sync")}
            </button>
            <button
              type="button"
              className="flat"
              data-field-id1988={3891}
              onClick={() => void run("disable")}
            >
              {text("disable")}
            </button>
          </>
        ) : (
          <button type="button" data-field-id1988={3892} onClick={() => void run("enable")}>
            <FolderSync aria-hidden />
            {text("select")}
          </button>
        )}
      </div>
      {counts.map(
        ([key, count]) => count !== undefined && count > 0 && <p key={key}>{`${text(key)} (${count})`}</p>,
      )}
      {failure && (
        <p className="notice warning" role="alert">
          <CircleAlert aria-hidden />
          <span>
            {text(failure)}
            {status?.enabled && failure !== "format" && ` ${text("gone")}`}
          </span>
        </p>
      )}
      {syncDone && (
        <p className="notice good" role="status">
          <CircleCheck aria-hidden />
          <span>{text("ok")}</span>
        </p>
      )}
    </fieldset>
  );
}
