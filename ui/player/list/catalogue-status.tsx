/** What stands in place of the list while the library isn't ready. */
import { CircleAlert, Music } from "lucide-react";
import { isAborted } from "../../../shared/errors";
import { musicTexts } from "../../../texts/music";
import { readAppInfo } from "../../shell/base/bridge";
import { useRoot } from "../../shell/root/context";
import { useLabels, useMusicPage, usePageState } from "../screens/context";
import { phaseKey } from "../screens/phases";
import { hasMusicSource } from "../sources/source-rows";

function stepKey(phase: string): string {
  const key = `catalogueStep_${phase}`;
  return musicTexts.has(key) ? key : "catalogueStep_read_seed";
}

export function CatalogueStatus() {
  const root = useRoot();
  const page = useMusicPage();
  const { text } = useLabels();
  const status = usePageState((state) => state.status);
  const progress = usePageState((state) => state.progress);
  const statusError = usePageState((state) => state.statusError);
  const isRetrying = usePageState((state) => state.retrying);
  const hasLastList = usePageState((state) => state.isLastList);
  if (status && status.ready !== false) return null;
  const code = status?.initializationError;
  if (hasLastList && !code && !statusError) return null;
  const failure = status?.initializationFailure;

  async function saveReport(): Promise<void> {
    const report = { version: readAppInfo()?.version, status: status ?? null, statusError, progress };
    try {
      await root.exportTextFile(
        "DIZ-Startdiagnose.json",
        JSON.stringify(report, null, 2),
        "application/json",
      );
    } catch (error) {
      if (!isAborted(error)) page.showFailure(error);
    }
  }

  return (
    <section className="card catalogue-status" data-field-id1988={3515}>
      <h2>{text(code ? "catalogueFailed" : "catalogueInitializing")}</h2>
      <p>{text(code ? "catalogueFailedHelp" : "catalogueInitializingHelp")}</p>
      {progress?.running && (
        <div className="stack">
          <p role="status">{text(phaseKey(progress.phase))}</p>
          {progress.total > 0 && (
            <>
              <progress data-field-id1988={3516} value={progress.done} max={progress.total} />
              <p className="quiet">
                {text("catalogueProgress", { done: progress.done, total: progress.total })}
              </p>
            </>
          )}
        </div>
      )}
      {(statusError || code) && (
        <p className="notice warning" role="alert">
          <CircleAlert aria-hidden size={18} />
          {text(code ? "catalogueFailureNotice" : "catalogueStatusError")}
        </p>
      )}
      {code && (
        <dl className="facts" data-field-id1988={3517}>
          <dt>{text("catalogueErrorCode")}</dt>
          <dd>{code}</dd>
          {failure && (
            <>
              <dt>{text("catalogueErrorPhase")}</dt>
              <dd>{text(stepKey(failure.phase))}</dd>
              <dt>{text("catalogueErrorType")}</dt>
              <dd>{failure.exceptionType}</dd>
            </>
          )}
        </dl>
      )}
      <div className="row">
        <button type="button" data-field-id1988={3518} onClick={() => void saveReport()}>
          {text("startupCheck")}
        </button>
        <button
          type="button"
          className={code ? "primary" : undefined}
          data-field-id1988={3519}
          disabled={isRetrying}
          onClick={() => void page.retryCatalogue()}
        >
          {text(isRetrying ? "catalogueRetrying" : "catalogueRetry")}
        </button>
      </div>
    </section>
  );
}

/**
 * The first steps, while there is no music yet, or why none of it can be heard. The computer's own music folder is
 * chosen from the start, but often it is empty; then the player leads to the management too.
 */
export function MusicSetup() {
  const root = useRoot();
  const page = useMusicPage();
  const { text } = useLabels();
  const isPlayer = usePageState((state) => state.mode === "player");
  const isNeeded = usePageState(({ mode, progress, status, total }) => {
    if (!status?.ready || progress?.running || (status.stats.records || total) > 0) return false;
    return mode === "player" || !hasMusicSource(status.settings);
  });
  const isOutOfReach = usePageState(({ status }) => (status?.stats.totalRecords ?? 0) > 0);
  if (!isNeeded) return null;
  return (
    <section className={`music-setup ${isPlayer ? "empty" : "card"}`}>
      {isPlayer && <Music aria-hidden size={40} />}
      <h2>{text(isOutOfReach ? "musicOutOfReach" : "musicSetupTitle")}</h2>
      <p>{text(isOutOfReach ? "musicOutOfReachHelp" : "musicSetupHelp")}</p>
      {isPlayer ? (
        <button
          type="button"
          className="primary"
          data-field-id1988={3521}
          onClick={() => root.navigateTo("music")}
        >
          {text("musicSetupAction")}
        </button>
      ) : (
        <button
          type="button"
          className="primary"
          data-field-id1988={3520}
          onClick={() => page.openDialog({ sources: true })}
        >
          {text("sources")}
        </button>
      )}
    </section>
  );
}
