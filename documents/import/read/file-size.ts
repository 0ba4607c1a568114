import { maxTextFileBytes } from "../../../shared/base64";
import { utf8Length } from "../../../shared/utf8";

/** Fails for a text that no import takes. */
export function checkFileSize(text: string): void {
  // Most texts are short enough whatever they hold.
  if (text.length * 3 <= maxTextFileBytes) return;
  if (text.length > maxTextFileBytes || utf8Length(text) > maxTextFileBytes) {
    throw new Error("Datei ist zu groß");
  }
}
