import type { MusicHandlers } from "../library";

export interface QueryEngine {
  readonly actions: MusicHandlers<"query">;
  /** Marks a query cancelled, also one that hasn't arrived yet; tells whether it was running. */
  cancelQuery(queryId: unknown): { cancelled: boolean };
  /** Cancels all that run. */
  close(): void;
}
