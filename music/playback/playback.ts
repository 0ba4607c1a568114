import type { MusicHandlers } from "../library";

export interface Playback {
  readonly actions: MusicHandlers<"playback">;
  releasePlayback1970(url: unknown): { released: boolean };
  /** Drops the tokens that a request was given. */
  dropRequestTokens(requestId: string): void;
  /** Drops the tokens whose audio no complete copy holds. */
  dropUncopiedTokens(): void;
  forgetRootFailures(): void;
  handleAudio(request: Request): Promise<Response | undefined>;
  /** Aborts every running preparation. */
  abort(): void;
  /** Drops every token. */
  dropTokens(): void;
}
