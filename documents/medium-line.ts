import type { MediaRecord } from "../records/record";
import { CodedError } from "../shared/errors";
import type { ExchangeFailure } from "../shared/exchange-failures";

/** As much of a medium as one line shows; a preview may name all of a large collection. */
export type MediumLine = Pick<MediaRecord, "id" | "kind" | "shelf" | "position" | "artist" | "title">;

export function lineOf({ kind, shelf, position, artist, title }: MediumLine): string {
  return [kind, `${shelf}/${position}`, artist, title].join(" · ");
}

/** Nothing is exchanged until somebody mends or deletes this medium, so it has to be named. */
export class UnsoundMediumError extends CodedError {
  constructor(
    /** Its line. */
    readonly medium: string,
    message: string,
  ) {
    super("unsound-medium" satisfies ExchangeFailure, message);
  }
}
