import type { SerialQueue } from "../../shared/async";
import type { SourceDiscovery } from "./discovery";
import type { WindowsVolume } from "./volumes";

/** What the modules of the music sources share among themselves. */
export interface SourceState {
  readonly discovery: SourceDiscovery;
  /** Absent where no volume can be told from another. */
  readonly readVolumes?: (() => Promise<WindowsVolume[]>) | undefined;
  readonly readSerial: (folder: string) => Promise<number | undefined>;
  /** Whether the two network folders of the home layout answered at the last probe. */
  nas?: { primary: boolean; fallback: boolean };
  /** While the user picks a music index, and while it is taken over. */
  isImportingIndex?: boolean;
  /** Folders and switches change here one after another, so that a change that fails can be taken back whole. */
  readonly changes: SerialQueue;
}
