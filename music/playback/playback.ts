/** Makes recordings playable and serves them under addresses of their own. */
import type { Library, MusicHandlers } from "../library";
import { createFinish } from "./finish";
import { createPrepare, type RootFailures } from "./prepare";
import { createServe } from "./serve";
import { createAudioTokens } from "./tokens";

export interface Playback {
  readonly actions: MusicHandlers<"playback">;
  releasePlayback1970(url: unknown): { released: boolean };
  /** Drops the tokens that a request was given. */
  dropRequestTokens(requestId: string): void;
  forgetRootFailures(): void;
  handleAudio(request: Request): Promise<Response | undefined>;
  /** Aborts every running preparation. */
  abort(): void;
  /** Drops every token. */
  dropTokens(): void;
}

export function createPlayback(library: Library): Playback {
  const tokens = createAudioTokens();
  const rootFailures: RootFailures = new Map();
  const running = new Set<AbortController>();
  return {
    actions: { playback: createPrepare(library, createFinish(library, tokens), rootFailures, running) },
    releasePlayback1970: (url) => ({ released: tokens.release(url) }),
    dropRequestTokens: (requestId) => tokens.dropWhere((entry) => entry.requestId1970 === requestId),
    forgetRootFailures: () => rootFailures.clear(),
    handleAudio: createServe(library, tokens),
    abort() {
      for (const preparation of running) preparation.abort();
    },
    dropTokens: () => tokens.dropWhere(() => true),
  };
}
