/** Answers the page's requests for prepared audio: the whole file or one range of it. */
import { type FileHandle, open } from "node:fs/promises";
import { sameStatus } from "../../audio/file-status";
import { CodedError } from "../../shared/errors";
import { mediaType } from "../formats";
import type { Library } from "../library";
import { AUDIO_PATH, type AudioTokens, isPlainAddress, tokenOfPath } from "./tokens";

const IDLE_STREAM_MS = 120_000;
const BLOCK_BYTES = 256 * 1024;

interface ByteRange {
  readonly start: number;
  readonly end: number;
}

/** The bytes that a range header asks for; nothing when it can't be satisfied. */
export function readRange(header: string, size: number): ByteRange | undefined {
  const [match, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if (match === undefined || (first === "" && last === "") || size === 0) return undefined;
  const suffix = Number(last);
  if (first === "") {
    return Number.isSafeInteger(suffix) && suffix > 0
      ? { start: Math.max(0, size - suffix), end: size - 1 }
      : undefined;
  }
  const start = Number(first);
  const end = last === "" ? size - 1 : Math.min(size - 1, Number(last));
  return Number.isSafeInteger(start) && start < size && end >= start ? { start, end } : undefined;
}

function refuse(status: number, text: string, headers?: Record<string, string>): Response {
  return new Response(text, { status, ...(headers && { headers }) });
}

export function createServe(library: Library, tokens: AudioTokens) {
  const { catalogue, completeAudio, options } = library;

  async function openFile(path: string) {
    const within = <Value>(operation: () => Promise<Value>) =>
      library.deadline(options.userDataPath, operation, options.ioTimeoutMs);
    let isWaiting = true;
    const file = await within(async () => {
      const opened = await open(path);
      // Nobody waits for it any more: whoever asked was told that the file doesn't answer.
      if (!isWaiting) await opened.close();
      return opened;
    }).finally(() => {
      isWaiting = false;
    });
    try {
      return { file, status: await within(() => file.stat()) };
    } catch (error) {
      await file.close();
      throw error;
    }
  }

  /** The bytes of a range, read as they are taken; ends by itself when nobody reads on. */
  function streamRange(
    file: FileHandle,
    { start, end }: ByteRange,
    signal: AbortSignal,
    release: () => void,
  ) {
    let position = start;
    let finish = () => {};
    let restartIdle = () => {};
    return new ReadableStream<Uint8Array>({
      start(controller) {
        const fail = (error: unknown) => {
          finish();
          controller.error(error);
        };
        const idle = setTimeout(
          () => fail(new CodedError("stream_timeout", "Audio stream timed out")),
          IDLE_STREAM_MS,
        ).unref();
        restartIdle = () => idle.refresh();
        const abort = () => fail(signal.reason);
        finish = () => {
          clearTimeout(idle);
          signal.removeEventListener("abort", abort);
          release();
        };
        if (signal.aborted) abort();
        else signal.addEventListener("abort", abort);
      },
      async pull(controller) {
        const block = Buffer.allocUnsafe(Math.min(BLOCK_BYTES, end + 1 - position));
        const { bytesRead } = await file.read(block, 0, block.length, position).catch((error) => {
          finish();
          throw error;
        });
        if (bytesRead === 0) {
          finish();
          throw new CodedError("source_changed", "Audio changed");
        }
        restartIdle();
        position += bytesRead;
        controller.enqueue(block.subarray(0, bytesRead));
        if (position > end) {
          finish();
          controller.close();
        }
      },
      cancel: () => finish(),
    });
  }

  async function serve(token: string, request: Request): Promise<Response> {
    const entry = tokens.find(token);
    if (!entry) return refuse(404, "Not found");
    const releases: (() => void)[] = [];
    const release = () => {
      for (const end of releases.splice(0)) end();
    };
    try {
      const { location, record } = catalogue.locations.get(entry.locationId) ?? entry.unlisted ?? {};
      const isSame = record && catalogue.canonical(record.id) === catalogue.canonical(entry.recordId);
      if (!location || location.superseded || !isSame) {
        throw new CodedError("not_found", "Audio token no longer valid");
      }
      library.sources.requireEnabled3000(location.rootId);

      const { lease } = entry;
      const copy = await completeAudio.acquireKey(lease.key);
      if (!copy) throw new CodedError("cache_missing", "Complete local recording is unavailable");
      releases.push(copy.release);
      const changed = new CodedError("source_changed", "Audio changed");
      if (copy.file !== lease.file || !sameStatus(copy.stat, lease.stat)) throw changed;

      let path = copy.file;
      if (entry.decoder1604) {
        const durationSec = location.durationSec ?? record.durationSec;
        const decoded = await library[entry.decoder1604].acquire(copy.file, copy.stat, durationSec);
        releases.push(decoded.release);
        path = decoded.file;
      }
      const { file, status } = await openFile(path);
      releases.push(() => file.close().catch(() => undefined));
      if (!status.isFile() || (!entry.decoder1604 && !sameStatus(status, lease.stat))) throw changed;
      return answer(request, file, status.size, {
        type: entry.decoder1604 ? "audio/wav" : mediaType(location.format),
        release,
      });
    } catch {
      release();
      return refuse(404, "Audio unavailable");
    }
  }

  function answer(
    request: Request,
    file: FileHandle,
    size: number,
    { release, type }: { type: string; release: () => void },
  ): Response {
    const headers = new Headers({
      "Content-Type": type,
      "Accept-Ranges": "bytes",
      "Cache-Control": "private, no-store",
      "X-Content-Type-Options": "nosniff",
    });
    const header = request.headers.get("Range");
    const range = header === null ? { start: 0, end: size - 1 } : readRange(header, size);
    if (!range) {
      release();
      headers.set("Content-Range", `bytes */${size}`);
      return new Response(null, { status: 416, headers });
    }
    const { end, start } = range;
    const status = header === null ? 200 : 206;
    if (status === 206) headers.set("Content-Range", `bytes ${start}-${end}/${size}`);
    headers.set("Content-Length", String(Math.max(0, end - start + 1)));
    if (request.method === "HEAD" || size === 0) {
      release();
      return new Response(null, { status, headers });
    }
    return new Response(streamRange(file, range, request.signal, release), { status, headers });
  }

  return async function handleAudio(request: Request): Promise<Response | undefined> {
    if (!URL.canParse(request.url)) return undefined;
    const url = new URL(request.url);
    const isAudio =
      url.protocol === "app:" && url.hostname === "klangfach" && url.pathname.startsWith(AUDIO_PATH);
    if (!isAudio) return undefined;
    const token = isPlainAddress(url) ? tokenOfPath(url.pathname) : undefined;
    if (token === undefined) return refuse(404, "Not found");
    if (request.method !== "GET" && request.method !== "HEAD") {
      return refuse(405, "Method not allowed", { Allow: "GET, HEAD" });
    }
    await library.ready;
    return serve(token, request);
  };
}
