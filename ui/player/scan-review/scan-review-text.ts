import { scanReviewTexts1000 } from "../../texts/music/scan-review";
import { keyedText } from "../../texts/read";

export function scanReviewText1000(
  language: string,
  key: string,
  parameters?: Readonly<Record<string, unknown>>,
): string {
  return keyedText(scanReviewTexts1000, language, key, parameters);
}
