import { maxTextFileBytes } from "../../shared/base64";
import { TEXT_TOO_LARGE } from "../../shared/errors";
import type { LongText } from "../../shared/long-text";
import { joinInSlices } from "../../shared/slices";

/** Puts a file's text together while the page goes on; stops as soon as no file can hold it. */
export function joinFileText(pieces: Iterable<string>): Promise<LongText> {
  let length = 0;
  return joinInSlices(pieces, (piece) => {
    length += piece.length;
    if (length > maxTextFileBytes) throw new Error(TEXT_TOO_LARGE);
  });
}
