import type { MusicMetadata1500 } from "../../audio/record";
import type { MusicLocation1500, MusicRecord1500, ScanStart } from "../../shared/music";
import type { CataloguedLocation } from "../library";

export interface FileStatus {
  readonly size: number;
  readonly mtimeMs: number;
}

export interface Scan {
  startScan(deep: boolean): Promise<ScanStart>;
  /** Writes what was read from a file into its location and record. */
  applyMetadata(
    record: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
    status: FileStatus,
  ): void;
  /** The record that a read belongs to: a new one when the file now holds another recording. */
  recordForMetadata(
    record: MusicRecord1500,
    location: MusicLocation1500,
    metadata: MusicMetadata1500,
  ): CataloguedLocation;
  /** Takes format, bitrate, duration and tags of the best file into the record. */
  refreshRepresentative(record: MusicRecord1500): void;
  /** The genre of a tag; an unknown tag makes a new one. */
  genreForTag(text: string): string;
  /** Genres were renamed, added or removed. */
  forgetTagGenres(): void;
  /** Applies the owner's package of tags to a file's record. */
  enrich6800(record: MusicRecord1500, location: MusicLocation1500): void;
  /** Gives records without a language that of their folder; tells whether it did. */
  applyLanguageRules(record: MusicRecord1500): boolean;
}
