/** Reads the text of a backup again before anybody relies on it, beside the page when it is long. */
import { validateBackup } from "../../../documents/backup-document";
import { joinText, type LongText } from "../../../shared/long-text";
import { isLargeJson, postText } from "../base/large-json";

/** Fails, as a restore would, with what is wrong. */
export async function checkBackupText(
  text: LongText,
  createWorker = () => new Worker("backupWorker.js"),
): Promise<void> {
  if (!isLargeJson(text)) return void validateBackup(JSON.parse(joinText(text)));
  const worker = createWorker();
  try {
    const fault = new Promise<string>((resolve, reject) => {
      worker.onerror = ({ message }) => reject(new Error(message));
      worker.onmessage = ({ data }: MessageEvent<string>) => resolve(data);
    });
    fault.catch(() => {});
    await postText(worker, text);
    const message = await fault;
    if (message !== "") throw new Error(message);
  } finally {
    worker.terminate();
  }
}
