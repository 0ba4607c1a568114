import type { MusicProgress } from "../../../shared/music";
import { scanReviewTexts1000 } from "../../texts/music/scan-review";
import { keyedText } from "../../texts/read";

export function scanReviewText1000(
  language: string,
  key: string,
  parameters?: Readonly<Record<string, unknown>>,
): string {
  return keyedText(scanReviewTexts1000, language, key, parameters);
}

/** The faults that were found in files. A folder that can't be read counts as one fault, but is no file. */
export function countFaultyFiles({
  errors,
  offlineRoots = [],
}: Pick<MusicProgress, "errors" | "offlineRoots">): number {
  return errors - offlineRoots.length;
}
