/** Answers everything that the page loads from the program's own address. */
import { readFile } from "node:fs/promises";
import type { DiscogsClient } from "../catalogue/host/discogs";
import type { RadioRelay } from "../extras/host/radio-relay";
import type { MusicLibrary } from "../music/contract";
import { assetPath, mimeFor } from "./addresses";
import { scaleToJpeg } from "./image/scale";

/**
 * Everything starts from the program's own address and each line widens or closes one kind of
 * content. `'wasm-unsafe-eval'` lets WebAssembly compile while `eval` of text stays blocked.
 * Pictures may come from any https address, but `connect-src` keeps scripts from fetching there.
 */
const CONTENT_SECURITY_POLICY = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "worker-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "media-src 'self' data: blob:",
  "connect-src 'self'",
  "frame-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

const PAGE_HEADERS = { "Content-Security-Policy": CONTENT_SECURITY_POLICY };
/** For what never changes. */
const KEEP_HEADERS = { "Cache-Control": "private, max-age=31536000, immutable" };

/**
 * Both patterns are anchored at each end and match the full address, so a port, a fragment, an
 * unexpected query or a capital hex digit makes them fail. The name they capture therefore can't
 * contain a path separator.
 */
const OWNER_ARTWORK = /^app:\/\/klangfach\/kf-cover6800\/([0-9a-f]{64}\.(?:jpg|png|webp))$/;
const CACHED_COVER = /^app:\/\/klangfach\/kf-cover\/([0-9a-f]{64})(\?small)?$/;
/** Enough for a row on a screen of twice the usual resolution. */
const SMALL_COVER_SIDE = 128;
const SMALL_COVER_QUALITY = 85;

interface AppSchemeOptions {
  interfaceFolder: string;
  privateEdition: boolean;
  /** The services are asked for at each request: some start later than the page, some may be absent. */
  music: () => MusicLibrary | undefined;
  radio: () => RadioRelay | undefined;
  discogs: () => DiscogsClient | undefined;
}

export function createAppSchemeHandler(options: AppSchemeOptions): (request: Request) => Promise<Response> {
  // Tries the services first and the interface folder last. `undefined` means that nothing was
  // found; the caller turns it, and any error thrown here, into the 404.
  async function answer(request: Request): Promise<Response | undefined> {
    const { href, pathname, search } = new URL(request.url);
    // In the public build the pattern isn't even tried, so such an address falls through to the
    // folder lookup and isn't found there.
    const artwork = options.privateEdition ? OWNER_ARTWORK.exec(href)?.[1] : undefined;
    if (artwork !== undefined) {
      const file = await options.music()?.artworkFile6800(artwork);
      return file === undefined ? undefined : wholeFile(file, mimeFor(artwork));
    }
    if (pathname.startsWith("/kf-radio1980/")) return options.radio()?.handle(request);
    if (pathname.startsWith("/kf-audio/")) return options.music()?.handleAudio(request);
    // Without a match the empty array leaves both names undefined, and the request moves on to the
    // files.
    const [, coverKey, isSmall] = CACHED_COVER.exec(href) ?? [];
    if (coverKey !== undefined) {
      const cover = await options.discogs()?.cover(coverKey);
      if (cover === undefined) return undefined;
      // Without `?small` the group is undefined and nothing is scaled; a failed scaling gives
      // undefined too, so both lead to the stored bytes.
      const small = isSmall && (await scaleCover(cover.bytes));
      return small
        ? respond(small, "image/jpeg", KEEP_HEADERS)
        : respond(cover.bytes, cover.mime, KEEP_HEADERS);
    }
    const file = await assetPath(options.interfaceFolder, href);
    const mime = mimeFor(file);
    // This comes before the look at `search`: a page opened with a query must not be kept for
    // good, or it would outlive an update.
    if (mime.startsWith("text/html")) return wholeFile(file, mime, PAGE_HEADERS);
    // The page names its own script by its content: another version has another address.
    return wholeFile(file, mime, search === "" ? undefined : KEEP_HEADERS);
  }

  return async function handleAppRequest(request) {
    // `answer` is async, so even a getter that throws at once arrives here as a rejection.
    const response = await answer(request).catch(() => undefined);
    return response ?? new Response("Not found", { status: 404 });
  };
}

/** Nothing where that fails: then the whole cover shows. */
function scaleCover(bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer> | undefined> {
  // The second argument handles only a failure of the scaling itself. The copy gives the array a
  // plain `ArrayBuffer`, which the return type asks for.
  return scaleToJpeg(bytes, SMALL_COVER_SIDE, SMALL_COVER_QUALITY).then(
    (jpeg) => new Uint8Array(jpeg),
    () => undefined,
  );
}

async function wholeFile(file: string, mime: string, headers?: Record<string, string>): Promise<Response> {
  return respond(await readFile(file), mime, headers);
}

function respond(bytes: Uint8Array<ArrayBuffer>, mime: string, headers?: Record<string, string>): Response {
  return new Response(bytes, {
    headers: { "Content-Type": mime, "X-Content-Type-Options": "nosniff", ...headers },
  });
}
