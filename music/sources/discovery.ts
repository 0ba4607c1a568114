import type { DetectedSource1980, MusicSourceKind } from "../../shared/music";

export interface SourceDiscovery1980 {
  load(): Promise<void>;
  kind(path: string): MusicSourceKind;
  oneDriveRoots(): string[];
  validOneDriveRoot(path: string): boolean;
  candidates(): DetectedSource1980[];
}
