import type { MusicHandlers } from "../library";

export interface Albums {
  readonly actions: MusicHandlers<"albumPlayback">;
}
