import { errorCode } from "../../shared/errors";
import type { CompleteAudioFailure1970 } from "../../shared/music";
import { MAX_FAILURES } from "./index-file";

const MAX_ATTEMPTS = 20;
const FIRST_WAIT_MS = 15_000;
const LONGEST_WAIT_MS = 300_000;

/** Errors that only say that nobody wanted the copy any more. */
const CANCELLATIONS = new Set(["request_cancelled", "request_timeout", "closed", "ABORT_ERR", "AbortError"]);

/** The failed copies by the file that they were made from, in the order in which the files came in. */
interface FailureList {
  load(failures: readonly CompleteAudioFailure1970[]): void;
  /** Whether the error counts: not one that was recorded before, nor the end of a wait. */
  record(
    record: { readonly id: string; readonly title?: string | null; readonly artist?: string | null },
    locationId: string,
    error: unknown,
  ): boolean;
  forget(locationId: string): void;
  /** Lets the next request try again at once. */
  retry(recordIds: readonly string[] | undefined): void;
  isWaiting(locationId: string): boolean;
  list(): CompleteAudioFailure1970[];
}

export function createFailureList(now: () => number): FailureList {
  const failures = new Map<string, CompleteAudioFailure1970>();
  const cacheRecorded1970 = new WeakSet<object>();

  return {
    load(stored) {
      for (const failure of stored) failures.set(failure.locationId, failure);
    },
    record(record, locationId, error) {
      if (typeof error === "object" && error !== null) {
        if (cacheRecorded1970.has(error)) return false;
        cacheRecorded1970.add(error);
      }
      if (isCancellation(error)) return false;
      const attempts = Math.min(MAX_ATTEMPTS, (failures.get(locationId)?.attempts ?? 0) + 1);
      const at = now();
      failures.set(locationId, {
        recordId: record.id,
        locationId,
        title: (record.title ?? "").slice(0, 2000),
        artist: (record.artist ?? "").slice(0, 2000),
        code: (errorCode(error) ?? "copy_failed").slice(0, 100),
        attempts,
        at,
        retryAt: at + Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** (attempts - 1)),
      });
      for (const first of failures.keys()) {
        if (failures.size <= MAX_FAILURES) break;
        failures.delete(first);
      }
      return true;
    },
    forget: (locationId) => void failures.delete(locationId),
    retry(recordIds) {
      for (const failure of failures.values()) {
        if (!recordIds || recordIds.includes(failure.recordId)) {
          failures.set(failure.locationId, { ...failure, retryAt: 0 });
        }
      }
    },
    isWaiting(locationId) {
      const left = (failures.get(locationId)?.retryAt ?? 0) - now();
      // A longer wait only says that the computer's clock was set back since.
      return left > 0 && left <= LONGEST_WAIT_MS;
    },
    list: () => [...failures.values()],
  };
}

function isCancellation(error: unknown): boolean {
  const name = error instanceof Error ? error.name : "";
  return CANCELLATIONS.has(name) || CANCELLATIONS.has(errorCode(error) ?? "");
}
