/** Looks for new music, shows what was found and takes it over, or throws it away. */
import { errorCode } from "../../../shared/errors";
import type { MusicAnswer, MusicProgress, ScanFindingsPage, ScanReviewPhase } from "../../../shared/music";
import { createStore, type Store } from "../../shell/base/store";
import { findingsPageSize1000 } from "../list-values";
import { MusicNativeError1500, musicErrorKey1500, requestMusic1500 } from "../request";

export interface ScanReviewState {
  /** Empty until the library has named the review. */
  scanId: string;
  findings: ScanFindingsPage | undefined;
  progress: MusicProgress | undefined;
  busy: "starting" | "reading" | "accepting" | "discarding" | undefined;
  /** Keys of the texts that tell the last failure to load, and to take over or discard. */
  loadError: string;
  actionError: string;
  /** The first finding shown. */
  offset: number;
  loading: boolean;
  /** Findings that the last confirmation left behind. */
  remaining: number;
}

export interface ScanReviewOptions {
  /** Whether the library is ready to take anything over. */
  isAllowed(): boolean;
  onClose(): void;
  /** Something was taken over, with the numbers, or the review was discarded. */
  onChanged(accepted?: number, removed?: number, kept?: number): void;
}

export interface ScanReview {
  readonly state: Store<ScanReviewState>;
  /** Starts a search or goes on with the pending review, until the returned function is called. */
  open(): () => void;
  confirmAll(): Promise<void>;
  /** Discards the review and closes. */
  requestClose(): void;
  retry(): void;
  /** Goes to the page or the nearest one that there is, and tells which that was. */
  goToPage(page: number): number;
}

const POLL_MS = 1000;
const RETRY_MS = 2000;
const SCAN_LOOK_MS = 250;

/** Takes the files with new tags into the library, of which a review knows nothing. It has to have ended. */
const readChangedFiles = () => requestMusic1500("scan", { preview: false, deep: false });

/** How an ordinary scan ended, as a review would tell it. */
const scanEnds: Readonly<Record<string, ScanReviewPhase>> = { complete: "accepted", cancelled: "cancelled" };

/** What the state means for the screen. */
export function readScanReview({ busy, findings, offset }: ScanReviewState) {
  const pending = findings?.total ?? 0;
  const removals = findings?.removalCount ?? 0;
  const pages = Math.max(1, Math.ceil(pending / findingsPageSize1000));
  const phase: string | undefined = findings?.phase;
  return {
    pending,
    removals,
    pages,
    page: Math.min(pages, Math.floor(offset / findingsPageSize1000) + 1),
    isRunning: findings ? findings.running : busy === "starting",
    /** The library also tells which files are gone. */
    isUpdate: findings?.removalCount !== undefined,
    hasChanges: pending > 0 || removals > 0,
    isStopped: phase === "cancelled" || phase === "discarded",
    hasFailed: phase === "failed" || phase === "error",
  };
}

export function canConfirm(state: ScanReviewState): boolean {
  const { hasChanges, hasFailed, isRunning, isStopped } = readScanReview(state);
  return !state.busy && !isRunning && hasChanges && !state.loadError && !isStopped && !hasFailed;
}

export function createScanReview({ isAllowed, onChanged, onClose }: ScanReviewOptions): ScanReview {
  const state = createStore<ScanReviewState>({
    scanId: "",
    findings: undefined,
    progress: undefined,
    busy: "starting",
    loadError: "",
    actionError: "",
    offset: 0,
    loading: true,
    remaining: 0,
  });
  /** Fires when the dialog goes; whatever is answered later changes nothing. */
  let shown = new AbortController();
  let polling: AbortController | undefined;
  let isClosing = false;
  let cannotDiscard = false;
  /** The library has ended the review, so there is nothing to discard. */
  let isOver = false;

  async function start(): Promise<void> {
    const { signal } = shown;
    isClosing = false;
    isOver = false;
    state.set({ busy: "starting", loadError: "", actionError: "", loading: true });
    try {
      const scanId = await startReview(signal);
      if (signal.aborted) return;
      if (!scanId) throw new MusicNativeError1500("The library named no review");
      state.set({ scanId });
      if (isClosing) return await discard();
      state.set({ busy: undefined });
      poll();
    } catch (error) {
      if (signal.aborted) return;
      state.set({ busy: undefined, loading: false, loadError: musicErrorKey1500(error) });
      if (isClosing) onClose();
    }
  }

  /** Soon after its start, and after each change of its folders, the library looks through them by itself. */
  async function startReview(signal: AbortSignal): Promise<string | undefined> {
    for (;;) {
      try {
        return (await requestMusic1500("scan", { preview: true, deep: false })).scanId;
      } catch (error) {
        if (errorCode(error) !== "scan_busy" || isClosing || signal.aborted) throw error;
        await scanEnded(signal);
      }
    }
  }

  /** Shows how far an ordinary scan is, until it ends or nobody waits any more. */
  async function scanEnded(signal: AbortSignal): Promise<MusicProgress | undefined> {
    for (;;) {
      await pause(SCAN_LOOK_MS, signal);
      if (signal.aborted || isClosing) return undefined;
      const { progress } = await requestMusic1500("status", { light1970: true }, signal);
      state.set({ progress });
      if (!progress.running) return progress;
    }
  }

  /** Where nothing is new or gone there is nothing to confirm, but files may have new tags. */
  async function endWithoutChanges(findings: ScanFindingsPage): Promise<void> {
    const { signal } = shown;
    state.set({ busy: "reading", progress: undefined });
    try {
      if (!isOver) await requestMusic1500("confirmScanFindings", { scanId: findings.scanId, all: true });
      isOver = true;
      await readChangedFiles();
      const progress = await scanEnded(signal);
      if (!progress) return;
      const { errors, folderErrors = 0, offlineRoots = [] } = progress;
      const phase = scanEnds[progress.phase] ?? "failed";
      const faults = { errors, folderErrors, offlineRoots };
      state.set({ busy: undefined, findings: { ...findings, phase, ...faults } });
    } catch (error) {
      if (!signal.aborted) state.set({ busy: undefined, actionError: musicErrorKey1500(error) });
    }
  }

  /** Follows the review from the current page on, in place of an earlier pass. */
  function poll(): void {
    polling?.abort();
    polling = new AbortController();
    state.set({ loading: true });
    void follow(AbortSignal.any([polling.signal, shown.signal]));
  }

  async function follow(signal: AbortSignal): Promise<void> {
    for (;;) {
      const { offset, scanId } = state.get();
      const [findings, status] = await Promise.allSettled([
        requestMusic1500("scanFindings", { scanId, offset, limit: findingsPageSize1000 }, signal),
        requestMusic1500("status", {}, signal),
      ]);
      if (signal.aborted) return;
      if (status.status === "fulfilled" && status.value.progress.scanId === scanId) {
        state.set({ progress: status.value.progress });
      }
      if (findings.status === "rejected") {
        state.set({ loadError: musicErrorKey1500(findings.reason), loading: false });
      } else {
        const { running, total } = findings.value;
        state.set({ findings: findings.value, loadError: "", loading: false });
        if (total > 0 && offset >= total) {
          goToOffset(Math.floor((total - 1) / findingsPageSize1000) * findingsPageSize1000);
          return;
        }
        if (!running) {
          const current = readScanReview(state.get());
          const isDone = current.isUpdate && !current.hasChanges && !current.isStopped && !current.hasFailed;
          if (isDone) await endWithoutChanges(findings.value);
          return;
        }
      }
      await pause(findings.status === "rejected" ? RETRY_MS : POLL_MS, signal);
      if (signal.aborted) return;
    }
  }

  function goToOffset(offset: number): void {
    if (offset === state.get().offset) return;
    state.set({ offset });
    poll();
  }

  /**
   * A library of decades takes longer than any request may: the work then goes on, and asking again waits for its end.
   * Each file is added once, so what is no longer pending was taken over.
   */
  async function confirm(signal: AbortSignal): Promise<MusicAnswer<"confirmScanFindings">> {
    const { findings, scanId } = state.get();
    for (let isFirst = true; ; isFirst = false) {
      try {
        const answer = await requestMusic1500("confirmScanFindings", { scanId, all: true });
        if (isFirst) return answer;
        return { ...answer, accepted: Math.max(0, (findings?.total ?? 0) - answer.remaining) };
      } catch (error) {
        const code = errorCode(error);
        const isLate = code === "timeout" || code === "request_timeout";
        if (isLate) await pause(POLL_MS, signal);
        if (!isLate || signal.aborted) throw error;
      }
    }
  }

  /** Tells how far the library is with taking over what was found. */
  async function followProgress(signal: AbortSignal): Promise<void> {
    for (;;) {
      await pause(POLL_MS, signal);
      if (signal.aborted) return;
      const status = await requestMusic1500("status", { light1970: true }, signal).catch(() => undefined);
      if (signal.aborted) return;
      if (status?.progress.scanId === state.get().scanId) state.set({ progress: status.progress });
    }
  }

  async function confirmAll(): Promise<void> {
    if (!isAllowed() || !canConfirm(state.get())) return;
    const { signal } = shown;
    polling?.abort();
    polling = new AbortController();
    state.set({ busy: "accepting", progress: undefined, actionError: "", remaining: 0 });
    void followProgress(AbortSignal.any([polling.signal, signal]));
    try {
      const { accepted, kept, remaining, remainingRemovals = 0, removed } = await confirm(signal);
      if (signal.aborted) return;
      onChanged(accepted, removed, kept);
      if (remaining === 0 && remainingRemovals === 0) {
        polling.abort();
        readChangedFiles().catch(() => undefined);
        return onClose();
      }
      state.set({ remaining, offset: 0 });
    } catch (error) {
      if (signal.aborted) return;
      state.set({ actionError: musicErrorKey1500(error) });
    }
    state.set({ busy: undefined });
    poll();
  }

  async function discard(): Promise<void> {
    const { signal } = shown;
    polling?.abort();
    state.set({ busy: "discarding", actionError: "" });
    try {
      await requestMusic1500("discardScanFindings", { scanId: state.get().scanId });
      if (signal.aborted) return;
      onChanged();
      onClose();
    } catch (error) {
      if (signal.aborted) return;
      cannotDiscard = true;
      isClosing = false;
      state.set({ busy: undefined, actionError: musicErrorKey1500(error) });
      poll();
    }
  }

  return {
    state,
    confirmAll,

    open() {
      shown = new AbortController();
      void start();
      return () => shown.abort();
    },

    requestClose() {
      const { busy, scanId } = state.get();
      if (busy === "accepting" || busy === "discarding") return;
      isClosing = true;
      if (busy === "starting") state.set({ busy: "discarding" });
      else if (busy === "reading" || isOver) onClose();
      // A review that can't be discarded stays pending and is offered again; the dialog must not hold the user.
      else if (scanId && !cannotDiscard) void discard();
      else onClose();
    },

    retry() {
      state.set({ actionError: "" });
      if (state.get().scanId) poll();
      else void start();
    },

    goToPage(page) {
      const { pages } = readScanReview(state.get());
      const wanted = Math.min(pages, Math.max(1, Math.trunc(page) || 1));
      goToOffset((wanted - 1) * findingsPageSize1000);
      return wanted;
    },
  };
}

/** Ends early, and without a failure, when nobody waits any more. */
function pause(milliseconds: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      signal.removeEventListener("abort", end);
      resolve();
    };
    const timer = setTimeout(end, milliseconds);
    signal.addEventListener("abort", end);
  });
}
