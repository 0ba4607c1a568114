import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MusicProgress, ScanFindingRow, ScanReviewPhase } from "../../../shared/music";
import { failure, installMusicHost, type TestMusicHost, testStatus } from "../testing/music-host";
import { canConfirm, createScanReview, readScanReview, type ScanReview } from "./scan-review";

let host: TestMusicHost;
let review: ScanReview;
let close: () => void;
const onClose = vi.fn();
const onChanged = vi.fn();

/** What the library holds of the review. */
let pending: number;
let phase: ScanReviewPhase;
let running: boolean;

const actions = () =>
  host.asked.map(({ action }) => action).filter((action) => action !== "status" && action !== "scanFindings");
const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);

beforeEach(() => {
  vi.useFakeTimers();
  [pending, phase, running] = [250, "review", false];
  host = installMusicHost({
    scan: () => ({ jobId: "one", scanId: "one" }),
    status: () => testStatus(),
    scanFindings: ({ offset = 0 }) => ({
      scanId: "one",
      phase,
      total: pending,
      running,
      removalCount: 0,
      records: Array.from(
        { length: Math.min(100, Math.max(0, pending - offset)) },
        (_, index) => ({ id: `${offset + index}` }) as ScanFindingRow,
      ),
      errors: 0,
      offlineRoots: [],
    }),
    confirmScanFindings: () => {
      const accepted = pending;
      pending = 0;
      return { accepted, skipped: 0, remaining: 0, scanId: "one" };
    },
    discardScanFindings: () => ({ scanId: "one", discarded: pending }),
  });
  review = createScanReview({ isAllowed: () => true, onChanged, onClose });
  close = review.open();
});

afterEach(() => {
  close();
  host.remove();
  vi.useRealTimers();
  vi.resetAllMocks();
});

test("findings can be taken over once the search has ended", async () => {
  running = true;
  phase = "scanning";
  await pass();
  review.retry();
  await pass();
  expect(canConfirm(review.state.get())).toBe(false);
  running = false;
  phase = "review";
  await pass(1000);
  expect(canConfirm(review.state.get())).toBe(true);
  const asked = host.asked.length;
  await pass(10_000);
  expect(host.asked.length).toBe(asked);

  await Promise.all([review.confirmAll(), review.confirmAll()]);
  // What got new tags is no finding, so an ordinary scan follows.
  expect(actions()).toEqual(["scan", "confirmScanFindings", "scan"]);
  expect(host.asked.at(-1)?.fields).toMatchObject({ preview: false, deep: false });
  expect(onChanged.mock.calls).toEqual([[250, undefined, undefined]]);
  expect(onClose).toHaveBeenCalledOnce();
});

test("a confirmation that outlasts its request is waited for, not told as a failure", async () => {
  await pass();
  const take = host.answers.confirmScanFindings;
  const codes = ["request_timeout", "timeout"];
  host.answers.confirmScanFindings = (fields) => {
    const code = codes.shift();
    if (code) throw failure(code);
    pending = 7;
    return { accepted: 0, skipped: 243, remaining: 7, scanId: fields.scanId };
  };
  void review.confirmAll();
  await pass(500);
  review.requestClose();
  expect(review.state.get()).toMatchObject({ busy: "accepting", actionError: "" });
  await pass(3000);
  expect(onChanged.mock.calls).toEqual([[243, undefined, undefined]]);
  expect(review.state.get()).toMatchObject({ busy: undefined, remaining: 7, offset: 0 });
  expect(onClose).not.toHaveBeenCalled();

  host.answers.confirmScanFindings = take;
  await review.confirmAll();
  expect(onClose).toHaveBeenCalledOnce();
});

test("a library is called up to date only once files with new tags were read, too", async () => {
  pending = 0;
  const progress = { running: true, phase: "scan", done: 3, total: 9, errors: 0 } as MusicProgress;
  host.answers.status = () => testStatus({ progress });
  review.retry();
  await pass(5000);
  expect(actions()).toEqual(["scan", "confirmScanFindings", "scan"]);
  expect(review.state.get()).toMatchObject({ busy: "reading", progress });
  Object.assign(progress, { running: false, phase: "complete", errors: 2 });
  await pass(1000);
  expect(review.state.get()).toMatchObject({ busy: undefined, findings: { phase: "accepted", errors: 2 } });
  review.requestClose();
  expect(onClose).toHaveBeenCalledOnce();
  expect(actions()).toHaveLength(3);
});

test("leaving discards the review, also one that has no name yet", async () => {
  review.requestClose();
  expect(review.state.get().busy).toBe("discarding");
  await pass();
  expect(actions()).toEqual(["scan", "discardScanFindings"]);
  expect(onChanged.mock.calls).toEqual([[]]);
  expect(onClose).toHaveBeenCalledOnce();
});

test("a review that can't be discarded lets the user go at the second request", async () => {
  await pass();
  host.answers.discardScanFindings = () => {
    throw failure("review_save_failed");
  };
  review.requestClose();
  await pass();
  expect(onClose).not.toHaveBeenCalled();
  expect(review.state.get()).toMatchObject({ busy: undefined, actionError: "requestError" });
  review.requestClose();
  expect(onClose).toHaveBeenCalledOnce();
  expect(actions()).toEqual(["scan", "discardScanFindings"]);
});

test("a search that doesn't start can be tried again or left", async () => {
  close();
  const start = host.answers.scan;
  const refuse = (code: string) => () => {
    throw failure(code);
  };
  host.answers.scan = refuse("onedrive_file_busy");
  close = review.open();
  await pass();
  expect(review.state.get()).toMatchObject({ busy: undefined, loadError: "requestError" });
  host.answers.scan = start;
  review.retry();
  await pass();
  expect(review.state.get()).toMatchObject({ loadError: "", scanId: "one" });

  // The library looks through its folders by itself now and then, which has an end.
  close();
  host.answers.scan = refuse("scan_busy");
  close = review.open();
  await pass(5000);
  expect(review.state.get()).toMatchObject({ busy: "starting", loadError: "" });
  host.answers.scan = start;
  await pass(1000);
  expect(review.state.get()).toMatchObject({ busy: undefined, loadError: "" });
});

test("findings that don't load are asked for again by themselves", async () => {
  const { scanFindings } = host.answers;
  await pass();
  host.answers.scanFindings = () => {
    throw failure("timeout");
  };
  review.retry();
  await pass();
  expect(review.state.get()).toMatchObject({ loadError: "timeout", findings: { total: 250 } });
  expect(canConfirm(review.state.get())).toBe(false);
  host.answers.scanFindings = scanFindings;
  await pass(2000);
  expect(review.state.get().loadError).toBe("");
});

test.each([
  [0, 1],
  [-4, 1],
  [Number.NaN, 1],
  [2.7, 2],
  [99, 3],
])("page %d is page %d of three", async (wanted, page) => {
  await pass();
  review.goToPage(2);
  await pass();
  expect(review.goToPage(wanted)).toBe(page);
  await pass();
  expect(readScanReview(review.state.get())).toMatchObject({ page, pages: 3 });
  expect(review.state.get().findings?.records[0]?.id).toBe(String((page - 1) * 100));
});

test("a page that no longer has findings gives way to the last one that has", async () => {
  await pass();
  pending = 101;
  review.goToPage(3);
  await pass();
  expect(readScanReview(review.state.get())).toMatchObject({ page: 2, pages: 2 });
  expect(review.state.get().findings?.records).toHaveLength(1);
});
