import type { MusicRootRole, ScanReviewSummary100, ScanStart } from "../../shared/music";
import type { MusicHandlers } from "../library";

export interface RemovedLocation {
  locationId: string;
  rootId: MusicRootRole;
  rootPath: string;
  relativePath: string;
}

export interface ScanReview {
  readonly actions: MusicHandlers<"scanFindings" | "confirmScanFindings" | "discardScanFindings">;
  startPreview100(): Promise<ScanStart>;
  restoreScanReview100(): Promise<void>;
  /** The review while it waits for the user's word. */
  pendingReview100(): ScanReviewSummary100 | undefined;
  removeLocations100(entries: readonly RemovedLocation[]): { count: number; undo: () => void };
}
