/** The way of a request through the library: what answers at once, what waits in a lane, and who does the work. */
import { waitWithin } from "../shared/async";
import { CodedError } from "../shared/errors";
import { isPlainRecord } from "../shared/json";
import type { MusicStatus1500 } from "../shared/music";
import { libraryClosed, type MusicRequests, requestSignal1970 } from "./lanes";
import type { Library, MusicFields, MusicHandlers } from "./library";

interface Dispatch {
  request(input: unknown): Promise<unknown>;
}

interface DispatchOptions {
  library: Library;
  requests: MusicRequests;
  /** Starts the library again after a failed start. */
  restart: () => void;
}

type Handler = (fields: MusicFields) => Promise<unknown>;

const MOST_QUEUE_TITLES = 100;
const LONGEST_ID = 500;

export function createDispatch({ library, requests, restart }: DispatchOptions): Dispatch {
  const { catalogue, completeAudio, playback } = library;

  const own: MusicHandlers<
    "record" | "recordsForQueue" | "cancel" | "retryCache1970" | "scan" | "wishes120"
  > = {
    async record({ id }) {
      const record = catalogue.findRecord(id);
      return { record: record ? catalogue.expose(record) : null };
    },

    async recordsForQueue({ ids }) {
      if (!Array.isArray(ids) || ids.length > MOST_QUEUE_TITLES) {
        throw new CodedError("invalid", "At most 100 queue titles can be looked up at once");
      }
      const records = ids
        .filter((id) => typeof id === "string" && id.length <= LONGEST_ID)
        .map(catalogue.findRecord)
        .filter((record) => record !== undefined);
      return { records: records.map(catalogue.expose) };
    },

    async cancel() {
      library.job?.controller.abort();
      return { cancelled: true };
    },

    async retryCache1970({ recordIds }) {
      await completeAudio.retry(recordIds);
      playback.forgetRootFailures();
      return completeAudio.status();
    },

    async scan({ deep, preview }) {
      if (preview === true) return library.review.startPreview100();
      library.extensions.refreshCloud1990(true).catch(() => undefined);
      return library.scan.startScan(deep === true);
    },

    wishes120: library.wishes.request,
  };

  const handlers: ReadonlyMap<unknown, Handler> = new Map(
    Object.entries<Handler>({
      ...library.sources.actions,
      ...library.review.actions,
      ...library.query.actions,
      ...library.lists.actions,
      ...library.albums.actions,
      ...library.overview.actions,
      ...playback.actions,
      ...own,
      ...library.extensions.actions,
    }),
  );

  async function status({ retry, light1970 }: MusicFields): Promise<MusicStatus1500> {
    if (retry === true && library.initializationFailure) restart();
    const { sources, statistics } = library;
    const last = light1970 === true ? statistics.lastStats1970 : undefined;
    const stats = last ?? (await statistics.getStats());
    const failure = library.initializationFailure;
    return {
      ready: library.initialized,
      settings: sources.publicSettings(),
      stats,
      progress: { ...library.progress },
      reviewPending100: library.review.pendingReview() ?? null,
      cache1970: completeAudio.status(),
      ...(failure && { initializationError: failure.code, initializationFailure: failure }),
    };
  }

  async function executeRequest1970(fields: MusicFields): Promise<unknown> {
    if (fields.action === "status") return status(fields);
    // A request that ended gives its place in the lane back, however long the start still takes.
    await waitWithin(() => library.ready, { signal: requestSignal1970() });
    if (library.closed) throw libraryClosed();
    const handler = handlers.get(fields.action);
    if (!handler) throw new CodedError("unknown_action", "Unknown music action");
    return handler(fields);
  }

  return {
    async request(input) {
      if (!isPlainRecord(input)) throw new CodedError("invalid", "Invalid music request");
      switch (input.action) {
        case "cancelRequest1970": {
          const id = input.cancelId1970;
          library.query.cancelQuery(id);
          if (typeof id === "string") playback.dropRequestTokens(id);
          return requests.cancel(id);
        }
        case "cancelQuery":
          requests.cancel(input.queryId);
          return library.query.cancelQuery(input.queryId);
        case "releasePlayback1970":
          return playback.releasePlayback1970(input.url);
        default:
          return requests.run(input, () => executeRequest1970(input));
      }
    },
  };
}
