/** Chooses the file of a recording that can be played now, within a budget of time. */
import { CodedError, errorCode } from "../../shared/errors";
import type { MusicLocation1500, MusicRecord1500, PlaybackDescriptor1970 } from "../../shared/music";
import { checkpoint1970, checkRequest1970, requestSignal1970 } from "../lanes";
import type { Library, MusicFields, SourceContext } from "../library";
import { pathKey } from "../paths";
import { markAway } from "../scan/source-walk";
import { archived } from "../sources/archived";
import { isRootUnavailable } from "../sources/safe-file";
import { arr } from "../values";
import { isTooLong } from "./decoders";
import { isMissing, isSourceFailure } from "./failures";
import type { createFinish } from "./finish";
import { resolveLocation, shareRoot } from "./resolve";

/** How long no playback tries a source whose folder could not be reached. */
const COOL_DOWN_MS = 15_000;
const SOURCE_ORDER = { primary: 0, fallback: 1, additional: 2, indexed1990: 2, share1990: 3 } as const;

/** Sources that no playback tries until the given time, by a clock that nobody can set. */
export type RootFailures = Map<string, { readonly until: number; readonly code: string }>;

interface Preparation {
  readonly record: MusicRecord1500;
  readonly requestId: string;
  readonly context: SourceContext & { readonly signal: AbortSignal };
  readonly excluded: ReadonlySet<string>;
  readonly blocked: Set<string>;
  readonly tried: Set<string>;
  answer?: PlaybackDescriptor1970;
  lastError?: unknown;
  lastMissing?: unknown;
}

export function createPrepare(
  library: Library,
  finishPlayback1970: ReturnType<typeof createFinish>,
  rootFailures: RootFailures,
  running: Set<AbortController>,
) {
  const { catalogue, completeAudio } = library;

  const isPlayable = (record: MusicRecord1500, location: MusicLocation1500) =>
    !location.superseded &&
    !isTooLong(location) &&
    !archived(location.relativePath) &&
    library.isAllowed(record, location);

  function orderedCandidates(record: MusicRecord1500, excluded: ReadonlySet<string>): MusicLocation1500[] {
    return record.locations
      .filter((location) => !excluded.has(location.id) && isPlayable(record, location))
      .sort((a, b) => SOURCE_ORDER[a.rootId] - SOURCE_ORDER[b.rootId] || (b.bitrate ?? 0) - (a.bitrate ?? 0));
  }

  /** A copy that is complete already plays at once, even while its source is out of reach. */
  async function playCopy(preparation: Preparation, location: MusicLocation1500): Promise<boolean> {
    const { context, record, requestId } = preparation;
    checkRequest1970();
    const lease = await completeAudio.lookup(record.id, location);
    if (!lease) return false;
    const { rootId } = location;
    const root = rootId === "share1990" ? shareRoot : { id: rootId, role: rootId };
    const isRead = location.scanned || location.sha256 !== undefined || location.audioHash !== undefined;
    try {
      preparation.answer = await library.sources.readSource3000(rootId, context, ({ signal }) =>
        finishPlayback1970(
          record,
          { location, root, cacheLease1970: lease, verifyCachedMetadata: !isRead },
          requestId,
          signal,
        ),
      );
      return true;
    } catch (error) {
      lease.release();
      preparation.lastError = error;
      if (context.signal.aborted) throw error;
      return false;
    }
  }

  async function play(preparation: Preparation, location: MusicLocation1500, context: SourceContext) {
    const { record, requestId } = preparation;
    const source = await resolveLocation(library, record, location, context);
    preparation.answer = await finishPlayback1970(record, source, requestId, context.signal);
    const wasAvailable = location.available === true && location.lastError === undefined;
    location.available = true;
    delete location.lastError;
    if (!wasAvailable) catalogue.touch();
    rootFailures.delete(location.rootId);
    if (markAway(library.progress, location.rootId, false)) library.publish();
  }

  function noteFailure(preparation: Preparation, location: MusicLocation1500, error: unknown): void {
    const { blocked, record } = preparation;
    const code = errorCode(error) ?? "unavailable";
    preparation.lastError = error;
    if (isMissing(error)) preparation.lastMissing = error;

    const available = isSourceFailure(error) ? false : location.available;
    if (available !== location.available || location.lastError !== code) {
      if (available !== undefined) location.available = available;
      location.lastError = code;
      if (catalogue.locations.has(location.id)) catalogue.touch();
    }
    completeAudio.recordFailure(record, location, error);
    // Another disk may have the drive's letter.
    const isAway = isRootUnavailable(error) || code === "unapproved";
    if (isAway && markAway(library.progress, location.rootId, true)) library.publish();
    if (isRootUnavailable(error)) {
      blocked.add(location.rootId);
      rootFailures.set(location.rootId, { until: performance.now() + COOL_DOWN_MS, code });
    } else if (code === "io_timeout" || code === "source_timeout") blocked.add(location.rootId);
  }

  /** Tries one location; tells whether it plays. */
  async function attempt(preparation: Preparation, location: MusicLocation1500): Promise<boolean> {
    const { blocked, context, excluded, record, tried } = preparation;
    const { rootId } = location;
    checkRequest1970();
    if (tried.has(location.id) || excluded.has(location.id) || !isPlayable(record, location)) return false;
    tried.add(location.id);
    library.sourceMs(context);
    if (blocked.has(rootId) || completeAudio.waiting(location.id)) return false;
    if ((rootFailures.get(rootId)?.until ?? 0) > performance.now()) return false;

    let failure: unknown;
    try {
      await library.sources.readSource3000(rootId, context, (guarded) =>
        play(preparation, location, guarded),
      );
      return true;
    } catch (error) {
      failure = error;
    }
    if (requestSignal1970()?.aborted) throw new CodedError("request_cancelled", "Music request cancelled");
    if (
      errorCode(failure) === "unapproved" &&
      rootId !== "share1990" &&
      library.device.rootIdentities.has(rootId)
    ) {
      // The drive may just have another letter now.
      try {
        await library.sources.refreshVolumes(true);
        library.sourceMs(context);
        await play(preparation, location, context);
        return true;
      } catch (error) {
        failure = error;
      }
    }
    const isSwitchedOff = errorCode(failure) === "source_disabled" || !library.sources.isPermitted(rootId);
    if (!isSwitchedOff) noteFailure(preparation, location, failure);
    return false;
  }

  /** The same file in the second music folder, which may be there although no scan has seen it. */
  async function attemptMirror(
    preparation: Preparation,
    location: MusicLocation1500,
    candidates: readonly MusicLocation1500[],
  ): Promise<boolean> {
    const { blocked, context, record } = preparation;
    if (location.rootId !== "primary" || blocked.has("fallback") || context.signal.aborted) return false;
    if (!library.sources.isPermitted("fallback")) return false;
    if (library.isOwnerLibrary && candidates.some(({ rootId }) => rootId === "fallback")) return false;

    const key = pathKey("fallback", location.relativePath);
    const known = record.locations.find(
      (other) =>
        other.rootId === "fallback" && !other.superseded && pathKey("fallback", other.relativePath) === key,
    );
    if (known) return attempt(preparation, known);
    const { lastError: _, ...copy } = location;
    const mirror: MusicLocation1500 = {
      ...copy,
      id: catalogue.freshLocationId(`loc|${key}`),
      rootId: "fallback",
      role: "fallback",
      available: null,
      scanned: false,
      superseded: false,
    };
    const { lastError, lastMissing } = preparation;
    if (!(await attempt(preparation, mirror))) {
      // Nobody said that there is such a file: its absence must not hide why the known ones failed.
      if (isMissing(preparation.lastError)) Object.assign(preparation, { lastError, lastMissing });
      return false;
    }
    // Another recording that owns this path keeps it: the file plays, but doesn't change hands.
    if (!(await catalogue.bySource()).has(key)) {
      catalogue.indexLocation(record, mirror);
      catalogue.touch();
    }
    return true;
  }

  async function findPlayable(preparation: Preparation): Promise<void> {
    const { context, excluded, record } = preparation;
    const candidates = orderedCandidates(record, excluded);
    for (const location of candidates) if (await playCopy(preparation, location)) return;

    await library.sources.refreshVolumes();
    checkRequest1970();
    for (const location of candidates) {
      await checkpoint1970();
      if (context.signal.aborted) return;
      if (await attempt(preparation, location)) return;
      if (await attemptMirror(preparation, location, candidates)) return;
    }
    for (const location of record.locations.filter((each) => each.rootId === "primary")) {
      if (context.signal.aborted) return;
      if (!library.isAllowed(record, location)) continue;
      if (await attemptMirror(preparation, location, candidates)) return;
    }
  }

  function failureOf({ context, lastError, lastMissing, record }: Preparation): CodedError {
    const { isEnabled, isPermitted } = library.sources;
    const { locations } = record;
    if (
      locations.some(({ rootId }) => !isEnabled(rootId)) &&
      !locations.some(({ rootId }) => isPermitted(rootId))
    ) {
      return new CodedError("source_disabled", "Musikquelle ist ausgeschaltet.");
    }
    library.schedule.repairPaths(lastMissing ?? lastError);
    const code = context.signal.aborted ? "source_timeout" : (errorCode(lastError) ?? "unavailable");
    return new CodedError(code, "No available music source", { cause: lastError });
  }

  return async function preparePlayback(fields: MusicFields): Promise<PlaybackDescriptor1970> {
    await library.sources.checkNas6800();
    const record = catalogue.findRecord(fields.id);
    if (!record) throw new CodedError("not_found", "Music record not found");
    const { locations } = record;
    if (locations.some(isTooLong) && !locations.some((location) => isPlayable(record, location))) {
      throw new CodedError("recording_too_long", "Decoded audio exceeds cache limit");
    }
    if (fields.retry1970 === true) {
      // A file may have failed while it belonged to another record, before a merge or a removal.
      const { failures } = completeAudio.status();
      const own = failures.filter(({ locationId }) => record.locations.some(({ id }) => id === locationId));
      await completeAudio.retry([record.id, ...own.map(({ recordId }) => recordId)]);
      rootFailures.clear();
    }

    const budget = new AbortController();
    const timer = setTimeout(() => budget.abort(), library.options.playbackBudgetMs);
    const requestSignal = requestSignal1970();
    const endWithRequest = () => budget.abort(requestSignal?.reason);
    if (requestSignal?.aborted) endWithRequest();
    requestSignal?.addEventListener("abort", endWithRequest);
    running.add(budget);
    const preparation: Preparation = {
      record,
      requestId: String(fields.requestId1970 ?? ""),
      context: { signal: budget.signal, deadlineAt: Date.now() + library.options.playbackBudgetMs },
      excluded: new Set(arr(fields.excludeLocationIds)),
      blocked: new Set(),
      tried: new Set(),
    };
    try {
      await findPlayable(preparation).catch((error) => {
        // The end of the budget is told by what came before it.
        if (!budget.signal.aborted) throw error;
        preparation.lastError ??= error;
      });
      checkRequest1970();
      if (preparation.answer) return preparation.answer;
      throw failureOf(preparation);
    } finally {
      clearTimeout(timer);
      requestSignal?.removeEventListener("abort", endWithRequest);
      running.delete(budget);
    }
  };
}
