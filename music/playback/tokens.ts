/** The addresses of prepared audio: each stands for one complete copy, which stays as long as the address does. */
import { randomBytes } from "node:crypto";
import type { CompleteAudioLease1970 } from "../../audio/complete-cache";
import { APP_ORIGIN } from "../../shared/bridge";
import { AUDIO_ADDRESS_LIFE_MS } from "../../shared/music";
import type { CataloguedLocation } from "../library";

export type Decoder = "alac" | "aiff";

export interface AudioToken1970 {
  /** The decoded file, when the copy can't be played as it is. */
  readonly decodedPath: string | undefined;
  readonly decoder1604: Decoder | undefined;
  readonly recordId: string;
  readonly locationId: string;
  /** The file itself where the catalogue doesn't hold it, such as one that belongs to another recording. */
  readonly unlisted: CataloguedLocation | undefined;
  readonly lease: CompleteAudioLease1970;
  readonly expires: number;
  readonly requestId1970: string;
}

const MOST_TOKENS = 2048;
export const AUDIO_PATH = "/kf-audio/";

/** The token that an address path names, if it has the exact form. */
export function tokenOfPath(path: string): string | undefined {
  return /^\/kf-audio\/([0-9a-f]{64})$/.exec(path)?.[1];
}

/** Whether an address has nothing beside scheme, host and path. */
export function isPlainAddress({ username, password, port, search, hash, href }: URL): boolean {
  // A lone "?" or "#" leaves `search` and `hash` empty.
  return !username && !password && !port && !search && !hash && !/[?#]/.test(href);
}

export type AudioTokens = ReturnType<typeof createAudioTokens>;

export function createAudioTokens() {
  /** In order of creation. */
  const tokens = new Map<string, AudioToken1970>();

  function drop(token: string): boolean {
    const entry = tokens.get(token);
    tokens.delete(token);
    entry?.lease.release();
    return entry !== undefined;
  }

  function dropWhere(isDropped: (entry: AudioToken1970) => boolean): void {
    for (const [token, entry] of [...tokens]) if (isDropped(entry)) drop(token);
  }

  return {
    /** Takes over the lease and gives the address. */
    add(entry: Omit<AudioToken1970, "expires">): string {
      const token = randomBytes(32).toString("hex");
      tokens.set(token, { ...entry, expires: Date.now() + AUDIO_ADDRESS_LIFE_MS });
      for (const oldest of tokens.keys()) {
        if (tokens.size <= MOST_TOKENS) break;
        drop(oldest);
      }
      return `${APP_ORIGIN}${AUDIO_PATH}${token}`;
    },
    /** The entry of a token that has not expired. */
    find(token: string): AudioToken1970 | undefined {
      const entry = tokens.get(token);
      return entry && entry.expires >= Date.now() ? entry : undefined;
    },
    drop,
    dropWhere,
    /** Ends an address as the page was given it; tells whether there was one. */
    release(address: unknown): boolean {
      if (typeof address !== "string" || !URL.canParse(address)) return false;
      const url = new URL(address);
      if (url.protocol !== "app:" || url.host !== "klangfach" || !isPlainAddress(url)) return false;
      const token = tokenOfPath(url.pathname);
      return token !== undefined && drop(token);
    },
  };
}
