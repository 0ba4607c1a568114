import { errorCode } from "../../shared/errors";
import { isRootUnavailable } from "../sources/safe-file";

/** Trouble of this computer, its settings or the time given: the file itself may be perfectly there. */
const LOCAL_CODES: ReadonlySet<string> = new Set([
  "aborted",
  "ABORT_ERR",
  "audio_decode_failed",
  "below_minimum",
  "busy",
  "cache_file_limit",
  "cache_integrity",
  "cache_limit",
  "cache_missing",
  "closed",
  "copy_retry_wait",
  "disk_space",
  "EDQUOT",
  "EMFILE",
  "ENFILE",
  "ENOSPC",
  "EROFS",
  "io_timeout",
  "request_cancelled",
  "request_timeout",
  "source_timeout",
  "unapproved",
  "unsupported_codec",
]);

/** What the shared folder answers when the way to it is closed, whichever file was asked for. */
const SHARE_CODES: ReadonlySet<string> = new Set([
  "onedrive_access",
  "onedrive_auth_required",
  "onedrive_busy",
  "onedrive_link_expired",
  "onedrive_link_invalid",
  "onedrive_source_changed",
  "onedrive_unavailable",
  "source_cancelled",
]);

/** Whether a failed playback says something about the source's file, so that it counts as not available. */
export function isSourceFailure(error: unknown): boolean {
  const code = errorCode(error);
  return (
    !isRootUnavailable(error) && (code === undefined || !(LOCAL_CODES.has(code) || SHARE_CODES.has(code)))
  );
}

export function isMissing(error: unknown): boolean {
  const code = errorCode(error);
  return code === "ENOENT" || code === "ENOTDIR" || code === "source_missing";
}
