/** A thread that converts one music index for the host, and then ends. */
import { parentPort, workerData } from "node:worker_threads";
import { errorCode, errorMessage } from "../../shared/errors";
import { convertIndexFile } from "./convert-file";
import type { ImportAnswer, ImportRequest } from "./stage-import";

const { file, folder } = workerData as ImportRequest;
const answer: ImportAnswer = await convertIndexFile(folder, file).then(
  (counts) => ({ counts }),
  (error) =>
    isDamage(error)
      ? { message: "Ungültige Musikindex-Datei.", code: undefined }
      : { message: errorMessage(error), code: errorCode(error) },
);
parentPort?.postMessage(answer);

/** What cannot be unpacked or read as text tells so in words for programmers. */
function isDamage(error: unknown): boolean {
  return error instanceof SyntaxError || /^(?:Z_|ERR_ENCODING_)/.test(errorCode(error) ?? "");
}
