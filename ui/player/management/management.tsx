/** The tools that look after the whole music catalogue. */
import { ChevronDown, ChevronUp, Copy, FileDown, FolderCog, RefreshCw, Tags, ThumbsDown } from "lucide-react";
import { useEffect, useState } from "react";
import type { MusicProgress } from "../../../shared/music";
import { useRoot } from "../../shell/root/context";
import { countFaultyFiles, scanReviewText1000 } from "../scan-review/scan-review-text";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "../screens/context";
import { FileProgress } from "../screens/file-progress";
import { phaseKey } from "../screens/phases";
import { hasMusicSource } from "../sources/source-rows";
import { CollectionContext } from "./collection-context";
import { IndexImportButton } from "./index-import";
import { openGenres } from "./metadata";
import { ReviewNotice } from "./review-notice";
import { cancelScan, exportFromLibrary, openLibraryReview } from "./source-actions";
import { SourcesPanel } from "./sources-panel";
import "./management.css";

export function MusicManagement() {
  const isReady = usePageState(({ status }) => status?.ready === true);
  const hasPanel = usePageState((state) => state.dialogs.sources === true);
  const [isUnfolded, setUnfolded] = useState(false);
  useOfferedSources();
  return (
    <>
      <section className="card management" data-unfolded={isUnfolded || undefined}>
        <ManagementButtons isUnfolded={isUnfolded} onUnfold={setUnfolded} />
        <ReviewNotice />
        <div className="management-state">
          <ScanLine />
          {isReady && <Statistics />}
          <IndexImportButton />
        </div>
      </section>
      {hasPanel && <SourcesPanel />}
      <CollectionContext />
    </>
  );
}

/**
 * Without any music there is nothing to do but to choose its folder. The computer's own one is chosen from the start, but
 * often it is empty; and a drive may have got another letter.
 */
function useMissingMusic(): boolean {
  return usePageState(({ progress, status }) => {
    if (!status?.ready) return false;
    if (!hasMusicSource(status.settings)) return true;
    return !progress?.running && (status.stats.records === 0 || (progress?.awayRoots?.length ?? 0) > 0);
  });
}

function useOfferedSources(): void {
  const page = useMusicPage();
  const isMissing = useMissingMusic();
  const isNeeded = usePageState(({ visible }) => visible && isMissing);
  useEffect(() => {
    if (isNeeded) page.openDialog({ sources: true });
  }, [isNeeded, page]);
}

interface ManagementButtonsProps {
  /** In small windows most of the tools wait behind a button, so that the list is in view. */
  isUnfolded: boolean;
  onUnfold(isUnfolded: boolean): void;
}

function ManagementButtons({ isUnfolded, onUnfold }: ManagementButtonsProps) {
  const root = useRoot();
  const page = useMusicPage();
  const { file, text } = useLabels();
  const isBlocked = useIsBlocked();
  const hasPanel = usePageState((state) => state.dialogs.sources === true);
  const isMissing = useMissingMusic();
  return (
    <div className="management-tools">
      <button
        type="button"
        className={isMissing ? "flat" : "primary"}
        data-field-id1988={3545}
        disabled={isBlocked}
        onClick={() => openLibraryReview(page)}
      >
        <RefreshCw aria-hidden />
        {text("scan")}
      </button>
      <button
        type="button"
        className="flat unfold"
        data-field-id1988="3910"
        aria-expanded={isUnfolded}
        onClick={() => onUnfold(!isUnfolded)}
      >
        {text("actions")}
        {isUnfolded ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
      </button>
      <button
        type="button"
        className="flat"
        data-field-id1988={3544}
        aria-expanded={hasPanel}
        onClick={() => page.openDialog({ sources: !hasPanel })}
      >
        <FolderCog aria-hidden />
        {text("sources")}
      </button>
      <button
        type="button"
        className="flat"
        data-field-id1988={3548}
        disabled={isBlocked}
        onClick={() => void openGenres(page)}
      >
        <Tags aria-hidden />
        {text("manageGenres")}
      </button>
      <button
        type="button"
        className="flat"
        data-field-id1988={3546}
        disabled={isBlocked}
        onClick={() => void exportFromLibrary(page, "export", root)}
      >
        <FileDown aria-hidden />
        {text("exportCatalog")}
      </button>
      <DuplicateReportButton />
      <button
        type="button"
        className="flat"
        data-field-id1988="3911"
        disabled={isBlocked}
        onClick={() => page.openDialog({ excluded: true })}
      >
        <ThumbsDown aria-hidden />
        {file("excluded")}
      </button>
    </div>
  );
}

/** Each file is looked at, which takes a while. */
function DuplicateReportButton() {
  const root = useRoot();
  const page = useMusicPage();
  const { text } = useLabels();
  const isBlocked = useIsBlocked();
  const [isRunning, setRunning] = useState(false);

  async function save(): Promise<void> {
    setRunning(true);
    await exportFromLibrary(page, "duplicateReport", root);
    setRunning(false);
  }

  return (
    <button
      type="button"
      className="flat"
      data-field-id1988={3547}
      disabled={isBlocked}
      aria-busy={isRunning}
      onClick={() => void save()}
    >
      {isRunning ? <span className="spinner" aria-hidden /> : <Copy aria-hidden />}
      {text("duplicateReport")}
    </button>
  );
}

function ScanLine() {
  const page = useMusicPage();
  const { text } = useLabels();
  const progress = usePageState((state) => state.progress);
  const isBusy = usePageState((state) => state.busy);
  const offline = progress?.offlineRoots?.length ?? 0;
  const faulty = progress ? countFaultyFiles(progress) : 0;
  return (
    <div className="scan-line" role="status" data-field-id1988={3526}>
      {progress?.running ? (
        <>
          <span>{text(phaseKey(progress.phase))}</span>
          <FileProgress id={3527} progress={progress} label={text(phaseKey(progress.phase))} text={text} />
          <button
            type="button"
            data-field-id1988={3528}
            disabled={isBusy}
            onClick={() => void cancelScan(page)}
          >
            {text("cancelScan")}
          </button>
        </>
      ) : (
        <span>{text("scanIdle")}</span>
      )}
      {offline > 0 && <span>{scanReviewText1000(page.language(), "offline", { count: offline })}</span>}
      {faulty > 0 && <span>{text("scanErrors", { count: faulty })}</span>}
      {progress && <HeardCopies {...progress} />}
    </div>
  );
}

/** What came of the comparison by sound, which ends a full check. */
function HeardCopies({ acousticMatches, acousticWarning, phase }: MusicProgress) {
  const { text } = useLabels();
  if (acousticWarning) {
    const isLimit = acousticWarning === "candidate_group_limit";
    return <p className="notice warning">{text(isLimit ? "soundPartlyCompared" : "soundNotCompared")}</p>;
  }
  const isDone = phase === "complete" && acousticMatches !== undefined;
  return isDone ? <span>{text("soundMatches", { count: acousticMatches })}</span> : undefined;
}

function Statistics() {
  const { text } = useLabels();
  const stats = usePageState((state) => state.status?.stats);
  if (!stats) return null;
  const counts = [
    ["recordsCount", stats.records],
    ["locationsCount", stats.locations],
    ["missingCount", stats.missing],
    ["unknownBitrateCount", stats.unknownBitrate],
    ["belowMinimumCount", stats.belowMinimum],
    ["duplicatesCount", stats.duplicates],
  ] as const;
  return (
    <>
      <ul className="statistics">
        {counts.map(([key, count]) => (
          <li key={key} data-quiet={count === 0 || key === "missingCount" || undefined}>
            {text(key, { count })}
          </li>
        ))}
      </ul>
      {stats.missing > 0 && <p>{text("missingNote")}</p>}
      <p hidden={stats.duplicates === 0}>{text("duplicateNote")}</p>
    </>
  );
}
