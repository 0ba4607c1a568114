/** Answers with what is wrong with the text of a backup; with nothing when it can be restored. */
import { validateBackup } from "../../../exchange/documents/backup-document";
import { errorMessage } from "../../../shared/errors";

const parts: string[] = [];

/** The text comes in parts, and nothing after the last one. */
addEventListener("message", ({ data }: MessageEvent<string | null>) => {
  if (data !== null) {
    parts.push(data);
    return;
  }
  try {
    validateBackup(JSON.parse(parts.splice(0).join("")));
    postMessage("");
  } catch (error) {
    postMessage(errorMessage(error) || "Ungültige Sicherungsdatei");
  }
});
