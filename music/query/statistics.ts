import type { MusicStats1500 } from "../../shared/music";

export interface Statistics {
  /** The statistics of the catalogue as it is; shared, so never change them. */
  getStats(): Promise<MusicStats1500>;
  /** The last complete ones since the sources changed. */
  readonly lastStats1970: MusicStats1500 | undefined;
  forgetLastStats(): void;
}
