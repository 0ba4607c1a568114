/** The way of new music into the library: look for it, see what was found, take it over. */
import { Check, CircleAlert, RefreshCw, TriangleAlert } from "lucide-react";
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from "react";
import type { ScanFindingRow } from "../../../shared/music";
import { translateKey } from "../../../texts/translate";
import { useStore } from "../../shell/base/store";
import { findingsPageSize1000 } from "../list-values";
import { FileProgress } from "../screens/file-progress";
import { MusicDialog1500 } from "../screens/music-dialog";
import { Pager } from "../screens/pager";
import {
  canConfirm,
  createScanReview,
  readScanReview,
  type ScanReview,
  type ScanReviewOptions,
  type ScanReviewState,
} from "./scan-review";
import { countFaultyFiles, scanReviewText1000 } from "./scan-review-text";
import "./scan-review.css";

interface ScanReviewDialogProps extends Omit<ScanReviewOptions, "isAllowed"> {
  lang: string;
  /** Whether the library is ready to take anything over. */
  allowed: boolean;
}

type Text = (key: string, parameters?: Readonly<Record<string, unknown>>) => string;

interface ReviewPartProps {
  state: ScanReviewState;
  /** The review's own texts, and the general music texts. */
  own: Text;
  text: Text;
}

export function ScanReviewDialog1000({ allowed, lang, onChanged, onClose }: ScanReviewDialogProps) {
  const given = useRef({ allowed, onChanged, onClose });
  useEffect(() => {
    given.current = { allowed, onChanged, onClose };
  });
  const [review] = useState(() =>
    createScanReview({
      isAllowed: () => given.current.allowed,
      onChanged: (...numbers) => given.current.onChanged(...numbers),
      onClose: () => given.current.onClose(),
    }),
  );
  useEffect(() => review.open(), [review]);

  const state = useStore(review.state, (current) => current);
  const { hasChanges, isRunning, isUpdate, pending } = readScanReview(state);
  const isHeld = state.busy === "accepting" || state.busy === "discarding";
  const own: Text = (key, parameters) => scanReviewText1000(lang, key, parameters);
  const text: Text = (key, parameters) => translateKey(lang, key, parameters);
  const leave = isRunning
    ? text("cancelScan")
    : hasChanges
      ? own(isUpdate ? "discardUpdate" : "discard")
      : text("close");
  const error = state.actionError || state.loadError;

  return (
    <MusicDialog1500
      wide
      title={isUpdate ? text("scan") : own("title")}
      t={text}
      onClose={isHeld ? undefined : review.requestClose}
    >
      <p className="quiet">{own(isUpdate ? "updateHelp" : "help")}</p>
      <ReviewStatus state={state} own={own} text={text} />
      {error && (
        <div className="notice danger" role="alert">
          <CircleAlert aria-hidden />
          <span>{text(error)}</span>
          <button
            type="button"
            data-field-id1988="3913"
            disabled={state.busy !== undefined}
            onClick={review.retry}
          >
            <RefreshCw aria-hidden />
            {own("retry")}
          </button>
        </div>
      )}
      <Findings state={state} own={own} text={text} />
      {pending > findingsPageSize1000 && <Pages review={review} state={state} own={own} text={text} />}
      <div className="dialog-actions">
        <button type="button" data-field-id1988="3914" disabled={isHeld} onClick={review.requestClose}>
          {leave}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988="3915"
          disabled={!allowed || !canConfirm(state)}
          onClick={() => void review.confirmAll()}
        >
          <Check aria-hidden />
          {isUpdate ? own("applyUpdate") : own("accept", { count: pending })}
        </button>
      </div>
    </MusicDialog1500>
  );
}

/** How far the search is and what it found. */
function ReviewStatus({ own, state, text }: ReviewPartProps) {
  const { busy, findings, loading, progress, remaining } = state;
  const { hasChanges, hasFailed, isRunning, isStopped, isUpdate, pending, removals } = readScanReview(state);
  const status = useRef<HTMLDivElement>(null);
  // Whoever has looked through the findings stands far below it.
  useEffect(() => {
    if (busy === "accepting") status.current?.scrollIntoView({ block: "center" });
  }, [busy]);
  const work = {
    starting: "searching",
    reading: "searching",
    accepting: "accepting",
    discarding: "cancelling",
  } as const;
  const running = busy ? work[busy] : isRunning && "searching";
  const isCounted = busy === "accepting" || busy === "reading" || (isRunning && progress?.running);
  const faulty = findings ? countFaultyFiles(findings) : 0;
  const isEmpty = findings && !isRunning && !busy && !hasChanges && !isStopped && !hasFailed;
  return (
    <div className="stack review-status" role="status" ref={status}>
      {running && (
        <p className="row">
          <span className="spinner" aria-hidden />
          {own(running)}
        </p>
      )}
      {isCounted && progress && progress.total > 0 && (
        <div className="quiet">
          <FileProgress progress={progress} label={own(running || "searching")} text={text} />
        </div>
      )}
      {findings && (
        <p>
          <strong>{own("found", { count: pending })}</strong>{" "}
          {loading && <span className="quiet">{text("loading")}</span>}
        </p>
      )}
      {removals > 0 && <p>{own("missingPaths", { count: removals })}</p>}
      {isStopped && (
        <p>
          {own("cancelled")} · {own("cancelledHelp")}
        </p>
      )}
      {hasFailed && <Warning>{own("failed")}</Warning>}
      {isEmpty && findings.offlineRoots.length === 0 && <p>{own(isUpdate ? "noChanges" : "empty")}</p>}
      {faulty > 0 && <Warning>{text("scanErrors", { count: faulty })}</Warning>}
      {findings && findings.offlineRoots.length > 0 && (
        <Warning>{own("offline", { count: findings.offlineRoots.length })}</Warning>
      )}
      {remaining > 0 && <Warning>{own("remaining", { count: remaining })}</Warning>}
    </div>
  );
}

function Warning({ children }: { children: ReactNode }) {
  return (
    <p className="notice warning">
      <TriangleAlert aria-hidden />
      <span>{children}</span>
    </p>
  );
}

function Findings({ own, state, text }: ReviewPartProps) {
  const records: readonly ScanFindingRow[] = state.findings?.records ?? [];
  if (records.length === 0) return null;
  return (
    <table className="findings" aria-busy={state.loading}>
      <thead>
        <tr>
          <th>{text("title")}</th>
          <th>{text("artist")}</th>
          <th>{own("path")}</th>
        </tr>
      </thead>
      <tbody>
        {records.map(({ artist, id, path, relativePath, title }) => (
          <tr key={id}>
            <td>{title || text("untitled")}</td>
            <td>{artist || text("unknown")}</td>
            <td className="path">{path || relativePath}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function Pages({ own, review, state, text }: ReviewPartProps & { review: ScanReview }) {
  const { page, pages } = readScanReview(state);
  const [field, setField] = useState(String(page));
  const isBlocked = state.busy !== undefined || state.loading;
  useEffect(() => setField(String(page)), [page]);

  function open(event: FormEvent): void {
    event.preventDefault();
    setField(String(review.goToPage(Number(field))));
  }

  return (
    <nav className="row review-pages" aria-label={text("page", { page, pages })}>
      <Pager
        page={page - 1}
        pages={pages}
        onPage={(wanted) => review.goToPage(wanted + 1)}
        t={text}
        disabled={isBlocked}
      />
      <form className="row" noValidate onSubmit={open}>
        <input
          type="number"
          data-field-id1988="3916"
          min={1}
          max={pages}
          step={1}
          aria-label={own("pageNumber")}
          value={field}
          disabled={isBlocked}
          onChange={({ target }) => setField(target.value)}
        />
        <button type="submit" data-field-id1988="3917" disabled={isBlocked}>
          {own("pageJump")}
        </button>
      </form>
    </nav>
  );
}
