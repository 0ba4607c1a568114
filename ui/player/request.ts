/** The one way from the interface to the music library: a request with its answer, its time and its end. */
import {
  AUDIO_ADDRESS_LIFE_MS,
  type MusicAction,
  type MusicAnswer,
  type MusicArguments,
  type MusicProgress,
  type MusicQuery1500,
  type MusicRoot3000,
  type MusicSettings1500,
  type PlaybackDescriptor1970,
} from "../../shared/music";
import { sourceSwitchTexts3000 } from "../../texts/music/controls";
import { keyedText } from "../../texts/read";
import { translateKey } from "../../texts/translate";
import { hasRequestChannel, sendRequest } from "../shell/base/bridge";

/** Every failure that a music screen shows. The code selects the text. */
export class MusicNativeError1500 extends Error {
  readonly code: string;

  constructor(message: string, code = "request") {
    super(message);
    this.name = "MusicNativeError1500";
    this.code = code;
  }
}

const SECOND = 1000;
const DEFAULT_WAIT = 30 * SECOND;
const LONG_WAIT = 300 * SECOND;
const waits: Partial<Record<MusicAction, number>> = {
  confirmScanFindings: LONG_WAIT,
  importIndex1990: LONG_WAIT,
  selectRoot: LONG_WAIT,
  playback: 45 * SECOND,
  export: 120 * SECOND,
  duplicateReport: 120 * SECOND,
};
/** Requests that end others: nobody cancels them. */
const endings: readonly MusicAction[] = ["cancelQuery", "cancelRequest1970", "releasePlayback1970"];

let requests = 0;

export const musicBridgeAvailable1500 = (): boolean => hasRequestChannel("music");

function waitFor(action: MusicAction, fields: object): number {
  if (action === "oneDriveListSync" && (fields as { operation?: unknown }).operation === "enable")
    return LONG_WAIT;
  return waits[action] ?? DEFAULT_WAIT;
}

function abortError(): DOMException {
  return new DOMException("Aborted", "AbortError");
}

/** Tells the host that nobody waits any more; nobody waits for the answer either. */
function cancelRequest(id: string): void {
  try {
    window.KFNative?.musicRequest1500?.(
      `cancel-${crypto.randomUUID()}`,
      JSON.stringify({ action: "cancelRequest1970", cancelId1970: id }),
    );
  } catch {
    // The host ends the request by its own time.
  }
}

export function requestMusic1500<Action extends MusicAction>(
  action: Action,
  fields: Partial<MusicArguments<Action>> = {},
  signal?: AbortSignal,
): Promise<MusicAnswer<Action>> {
  if (!musicBridgeAvailable1500()) {
    const message = "Music library requires the installed Windows application";
    return Promise.reject(new MusicNativeError1500(message, "unavailable"));
  }
  if (signal?.aborted) return Promise.reject(abortError());
  requests += 1;
  const id = `music1500-${crypto.randomUUID()}-${requests}`;
  return sendRequest({
    channel: "music",
    id,
    fields: { action, ...fields, requestId1970: id, ...(action === "query" && { queryId: id }) },
    timeout: waitFor(action, fields),
    ...(signal && { signal }),
    toError(failure) {
      if ((failure.reason === "timeout" || failure.reason === "aborted") && !endings.includes(action)) {
        cancelRequest(id);
      }
      switch (failure.reason) {
        case "aborted":
          return abortError();
        case "timeout":
          return new MusicNativeError1500("Music request timed out", "timeout");
        case "call":
          return failure.error instanceof Error
            ? failure.error
            : new MusicNativeError1500("Music request failed");
        case "unavailable":
          return new MusicNativeError1500("Music request failed", "unavailable");
        case "answer": {
          const { code, error } = failure.answer;
          return new MusicNativeError1500(
            typeof error === "string" ? error : "Music request failed",
            typeof code === "string" ? code : undefined,
          );
        }
      }
    },
  }) as Promise<MusicAnswer<Action>>;
}

export function queryMusic1500(query: MusicQuery1500, signal?: AbortSignal) {
  return requestMusic1500("query", query, signal);
}

/** A prepared recording; `release1970` gives its address back, once. */
export interface PreparedPlayback extends PlaybackDescriptor1970 {
  /** Whether the address has come to its end, so that its failure says nothing about the file. */
  isOutdated(): boolean;
  release1970(): void;
}

/** Titles without a file to play, which the library looks for at longer and longer intervals. */
const unfound = new Set<string>();

export async function requestPlayback1500(
  id: string,
  excludeLocationIds: string[] = [],
  signal?: AbortSignal,
  fresh = false,
): Promise<PreparedPlayback> {
  // Whoever asks again has perhaps plugged the drive in, and waits for no interval.
  if (fresh && unfound.size > 0) {
    const recordIds = [...unfound, id];
    unfound.clear();
    await requestMusic1500("retryCache1970", { recordIds }, signal).catch(() => undefined);
  }
  const outdated = Date.now() + AUDIO_ADDRESS_LIFE_MS;
  const descriptor = await requestMusic1500("playback", { id, excludeLocationIds }, signal).catch((error) => {
    if (!signal?.aborted) unfound.add(id);
    throw error;
  });
  let isReleased = false;
  return {
    ...descriptor,
    isOutdated: () => Date.now() >= outdated,
    release1970() {
      if (isReleased) return;
      isReleased = true;
      requestMusic1500("releasePlayback1970", { url: descriptor.url }).catch(() => undefined);
    },
  };
}

export function fetchQueueRecords1500(ids: string[], signal?: AbortSignal) {
  return requestMusic1500("recordsForQueue", { ids }, signal);
}

export function fetchMusicRecord1500(id: string) {
  return requestMusic1500("record", { id });
}

export function updateMusicRecord1500(id: string, changes: Omit<MusicArguments<"update">, "id">) {
  return requestMusic1500("update", { id, ...changes });
}

type MusicProgressEvent = MusicProgress &
  Partial<Pick<MusicSettings1500, "sourceEnabled3000" | "sourceRevision3000">>;

/** Hears of the library's long tasks until the returned function is called. */
export function onMusicProgress1500(listener: (progress: MusicProgressEvent) => void): () => void {
  const hear = ({ detail }: WindowEventMap["kf-music1500-progress"]) => {
    if (typeof detail?.running === "boolean") listener(detail as MusicProgressEvent);
  };
  window.addEventListener("kf-music1500-progress", hear);
  return () => window.removeEventListener("kf-music1500-progress", hear);
}

const errorKeys = [
  ["vault_locked", "musicVaultLocked"],
  ["device_lock_required", "musicDeviceLockRequired"],
  ["source_required", "musicSourceRequired"],
  ["source_forbidden", "musicSourceForbidden"],
  ["source_missing", "musicSourceMissing"],
  ["source_unavailable", "musicSourceUnavailable"],
  ["unavailable", "unavailable"],
  ["file_held", "fileHeld"],
  ["wrong_folder", "wrongOneDriveFolder"],
  ["collection_limit", "mediaFilterLimit"],
  ["time", "timeout"],
] as const;

/** The key of the text that tells a failure. */
export function musicErrorKey1500(error: unknown): string {
  if (!(error instanceof MusicNativeError1500)) return "requestError";
  const code = error.code.toLowerCase();
  if (code === "catalog_initializing") return "catalogueInitializing";
  return errorKeys.find(([part]) => code.includes(part))?.[1] ?? "requestError";
}

export function musicSourceLabel(
  language: string,
  { kind, role }: Pick<MusicRoot3000, "role" | "kind">,
): string {
  if (role === "primary") return translateKey(language, "primarySource");
  if (role === "fallback") return translateKey(language, "fallbackSource");
  if (kind === "onedrive") return "OneDrive";
  const isNetwork = (kind as string) === "network" || kind === "smb";
  return keyedText(sourceSwitchTexts3000, language, isNetwork ? "network" : "additional");
}

/** The held settings with the sources as the library just told them. */
export function mergeSourceSettings3000(
  held: MusicSettings1500,
  { roots, sourceEnabled3000, sourceRevision3000 }: MusicSettings1500,
): MusicSettings1500 {
  return { ...held, roots, sourceEnabled3000, sourceRevision3000 };
}

/** One run at a time for all who ask; a forced run waits for the one under way, and all forced calls share it. */
export function singleFlight<Value, Result>(
  task: (force: boolean) => Promise<Value>,
  onResult: (value: Value) => Result,
): (force?: boolean) => Promise<Result> {
  let running: Promise<Result> | undefined;
  let queued: Promise<Result> | undefined;

  function start(force: boolean): Promise<Result> {
    const run = Promise.resolve()
      .then(() => task(force))
      .then(onResult)
      .finally(() => {
        if (running === run) running = undefined;
      });
    running = run;
    return run;
  }

  return (force = false) => {
    if (!running) return start(force);
    if (!force) return running;
    queued ??= running
      .catch(() => undefined)
      .then(() => {
        queued = undefined;
        return start(true);
      });
    return queued;
  };
}
