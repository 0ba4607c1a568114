/** A thread that converts one music index for the host, and then ends. */
import { parentPort, workerData } from "node:worker_threads";
import { errorCode, errorMessage } from "../../shared/errors";
import { convertIndexFile } from "./convert-file";
import type { ImportAnswer, ImportRequest } from "./stage-import";

const { file, folder } = workerData as ImportRequest;
const answer: ImportAnswer = await convertIndexFile(folder, file).then(
  (counts) => ({ counts }),
  (error) => ({ message: errorMessage(error), code: errorCode(error) }),
);
parentPort?.postMessage(answer);
