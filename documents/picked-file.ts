import type { LongText } from "../shared/long-text";

/** A file that the user has chosen. */
export interface PickedFile {
  name: string;
  /** Perhaps with a byte order mark in front; empty for a spreadsheet. */
  content: LongText;
  /** The bytes of a spreadsheet. */
  base64?: LongText;
}
