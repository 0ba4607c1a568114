import { aiffToWav } from "./aiff/to-wav";
import { runDecodeJob } from "./decode-job";

await runDecodeJob(aiffToWav);
