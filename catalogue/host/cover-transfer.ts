/** Every transfer of the cover search: where it may lead, how long it may take, and how much it may bring. */
import { type Fetcher, readBody } from "../../host/http/read-body";
import { COVERS_TOO_SOON } from "../../shared/errors";
import { COVER_SEARCH_AGENT, isCoverHost } from "../../shared/service-addresses";

const TRANSFER_TIME_MS = 30_000;
const MOST_IMAGE_BYTES = 8 * 1024 * 1024;
const MOST_JSON_BYTES = 3 * 1024 * 1024;
const MOST_CALLS = 6;
const LONGEST_ADDRESS = 8192;
const UNREACHABLE = "Die Coverquelle konnte nicht erreicht werden. Prüfe die Internetverbindung.";

/** MusicBrainz and its covers say with 503 that they were asked too often. */
const STATUS_TEXTS: Readonly<Record<number, string>> = {
  404: "Für diese Ausgabe ist kein Cover vorhanden.",
  429: COVERS_TOO_SOON,
  503: COVERS_TOO_SOON,
};

/** A failure whose text is for the person; all others mean that the source can't be reached. */
class CoverError extends Error {}

interface CoverTransfer {
  json(address: string): Promise<unknown>;
  /** Follows whoever sends it on, as long as each place is one for covers. */
  image(address: string): Promise<Buffer<ArrayBuffer>>;
}

/** The parsed address, when covers may be loaded from it. */
export function safeUrl(address: string, base?: string): URL {
  const url = address.length <= LONGEST_ADDRESS && URL.canParse(address, base) && new URL(address, base);
  const isSafe =
    url &&
    url.protocol === "https:" &&
    url.username + url.password + url.port === "" &&
    isCoverHost(url.hostname);
  if (!isSafe) throw new CoverError("Ungültige Coveradresse.");
  return url;
}

export function createCoverTransfer(fetcher: Fetcher): CoverTransfer {
  async function get(address: string, mostBytes: number, isImage: boolean): Promise<Buffer<ArrayBuffer>> {
    const signal = AbortSignal.timeout(TRANSFER_TIME_MS);
    const headers = {
      "User-Agent": COVER_SEARCH_AGENT,
      Accept: isImage ? "image/jpeg,image/png,image/webp" : "application/json",
    };
    const ask = (url: string) => fetcher(url, { headers, redirect: "manual", signal });
    try {
      let url = isImage ? safeUrl(address) : new URL(address);
      let response = await ask(url.href);
      for (let call = 1; isRedirect(response); call++) {
        await response.body?.cancel();
        if (!isImage) throw new CoverError("Unerwartete Weiterleitung.");
        url = safeUrl(response.headers.get("Location") ?? "", url.href);
        if (call === MOST_CALLS) throw new CoverError(UNREACHABLE);
        response = await ask(url.href);
      }
      if (!response.ok) {
        await response.body?.cancel();
        throw new CoverError(STATUS_TEXTS[response.status] ?? UNREACHABLE);
      }
      return await readBody(response, {
        mostBytes,
        tooLarge: () => new CoverError("Die Antwort ist zu groß."),
      });
    } catch (error) {
      throw error instanceof CoverError ? error : new Error(UNREACHABLE, { cause: error });
    }
  }

  return {
    async json(address) {
      const bytes = await get(address, MOST_JSON_BYTES, false);
      try {
        return JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
      } catch (cause) {
        throw new Error(UNREACHABLE, { cause });
      }
    },
    image: (address) => get(address, MOST_IMAGE_BYTES, true),
  };
}

function isRedirect({ status }: Response): boolean {
  return status >= 300 && status < 400;
}
