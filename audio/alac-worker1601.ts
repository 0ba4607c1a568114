import { alacToWav } from "./alac/to-wav";
import { runDecodeJob } from "./decode-job";

await runDecodeJob(alacToWav);
