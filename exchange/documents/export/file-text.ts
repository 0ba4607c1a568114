import { maxTextFileBytes } from "../../../shared/base64";
import { TEXT_TOO_LARGE } from "../../../ui/shell/base/file-transfer";
import { forEachInSlices } from "../../../ui/shell/base/slices";

/** Joining a hundred thousand lines at once would take long. */
const JOINED_AT_ONCE = 200;

/** Puts a file's text together while the page goes on; stops as soon as no file can hold it. */
export async function joinFileText(pieces: Iterable<string>): Promise<string> {
  const parts: string[] = [];
  let lines: string[] = [];
  let length = 0;
  await forEachInSlices(pieces, (piece) => {
    length += piece.length;
    if (length > maxTextFileBytes) throw new Error(TEXT_TOO_LARGE);
    lines.push(piece);
    if (lines.length < JOINED_AT_ONCE) return;
    parts.push(lines.join(""));
    lines = [];
  });
  return [...parts, ...lines].join("");
}
