import { existsSync, readdirSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { workerFile } from "../../host/processes/worker-file";
import { PRIVATE_MODE } from "../../host/testing/linux-test";
import { decodeWithFfmpeg, makeSound } from "../testing/sounds";
import { aiffToWav } from "./to-wav";

test.each(["pcm_s8", "pcm_s16be", "pcm_s24be", "pcm_s32be", "pcm_s16le"])(
  "keeps every sample of %s",
  async (codec) => {
    const folder = testFolder({ "a.aiff": makeSound("a.aiff", 1.3, "-c:a", codec) });
    const input = join(folder, "a.aiff");
    const output = join(folder, "a.wav");
    const bytes = await aiffToWav({ input, output, maxBytes: 1024 ** 3 });
    expect(statSync(output)).toMatchObject({ size: bytes, mode: 0o100000 + PRIVATE_MODE });
    expect(decodeWithFfmpeg(output, "s32le").equals(decodeWithFfmpeg(input, "s32le"))).toBe(true);
  },
);

test("what is too long, or gets shorter meanwhile, leaves nothing behind", async () => {
  const frames = 100_000_000;
  const head = Buffer.alloc(54);
  head.write("FORM....AIFFCOMM");
  head.writeUInt32BE(46 + frames * 4, 4);
  head.writeUInt32BE(18, 16);
  head.writeUInt16BE(2, 20);
  head.writeUInt32BE(frames, 22);
  head.writeUInt16BE(16, 26);
  head.write("400eac44", 28, "hex");
  head.write("SSND", 38);
  head.writeUInt32BE(8 + frames * 4, 42);
  const folder = testFolder({ "a.aiff": head });
  const input = join(folder, "a.aiff");
  const output = join(folder, "a.wav");
  truncateSync(input, head.length + frames * 4);

  await expect(aiffToWav({ input, output, maxBytes: frames * 4 - 1 })).rejects.toThrow(
    "Decoded AIFF exceeds cache limit",
  );
  const worker = new Worker(workerFile("aiff-worker1604"), {
    workerData: { input, output, maxBytes: frames * 4 },
  });
  const answer = new Promise((resolve) => worker.once("message", resolve));
  await vi.waitFor(() => expect(existsSync(`${output}.tmp`)).toBe(true), { interval: 1, timeout: 30_000 });
  truncateSync(input, 100);
  expect(await answer).toEqual({ ok: false, error: "AIFF changed during decoding" });
  expect(readdirSync(folder)).toEqual(["a.aiff"]);
});
