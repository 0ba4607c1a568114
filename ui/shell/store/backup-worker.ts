/** Answers with what is wrong with the text of a backup; with nothing when it can be restored. */
import { validateBackup } from "../../../documents/backup-document";
import { errorMessage } from "../../../shared/errors";
import { hearText } from "../base/hear-text";

hearText((text) => {
  try {
    validateBackup(JSON.parse(text));
    postMessage("");
  } catch (error) {
    postMessage(errorMessage(error) || "Ungültige Sicherungsdatei");
  }
});
