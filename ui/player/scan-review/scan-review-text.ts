import type { MusicProgress } from "../../../shared/music";
import { scanReviewTexts1000 } from "../../../texts/music/scan-review";
import { keyedText } from "../../../texts/read";

export function scanReviewText1000(
  language: string,
  key: string,
  parameters?: Readonly<Record<string, unknown>>,
): string {
  return keyedText(scanReviewTexts1000, language, key, parameters);
}

/** A folder that can't be read is a fault, too, but has a word of its own. */
export function countFaultyFiles({
  errors,
  folderErrors = 0,
}: Pick<MusicProgress, "errors" | "folderErrors">): number {
  return errors - folderErrors;
}
