/** Copies the whole data folder. A slow drive needs minutes, so it says how far it is and can be stopped. */
import { useState } from "react";
import { errorMessage, isAborted } from "../shared/errors";
import { failureTexts } from "../texts/failures";
import { requestPaths1950 } from "../ui/shell/base/path-requests";
import { useRoot } from "../ui/shell/root/context";

const PROGRESS_MS = 400;

export function useDataFolderBackup() {
  const root = useRoot();
  /** Nothing before the person has chosen a place. */
  const [percent, setPercent] = useState<number>();

  const save = () =>
    root.runBusyOperation(async () => {
      let isRunning = true;
      const timer = setInterval(async () => {
        const answer = await requestPaths1950("dataBackupProgress").catch(() => undefined);
        if (answer && isRunning) setPercent(answer.percent);
      }, PROGRESS_MS);
      try {
        const answer = await requestPaths1950("saveDataBackup");
        if ("path" in answer) {
          root.showNotice(`${root.translateText("Sicherung erstellt")} · ${answer.path}`);
        }
      } catch (error) {
        // Only some reasons were written for the user.
        const message = errorMessage(error);
        const isReadable = failureTexts.has(message) || isAborted(error);
        throw new Error(isReadable ? message : "Die Datensicherung konnte nicht abgeschlossen werden.");
      } finally {
        isRunning = false;
        clearInterval(timer);
        setPercent(undefined);
      }
    });
  return { percent, save };
}

export function DataFolderBackupProgress({ percent }: { percent: number }) {
  const { translateText } = useRoot();
  const [isStopping, setStopping] = useState(false);
  const text = translateText("Die Daten werden kopiert. Das kann einige Minuten dauern.");
  return (
    <div className="data-backup" data-field-id1988="3997">
      <p role="status">{text}</p>
      <progress max={100} value={percent} aria-label={text} />
      <button
        type="button"
        data-field-id1988="3998"
        disabled={isStopping}
        onClick={() => {
          setStopping(true);
          void requestPaths1950("stopDataBackup").catch(() => setStopping(false));
        }}
      >
        {translateText("Abbrechen")}
      </button>
    </div>
  );
}
