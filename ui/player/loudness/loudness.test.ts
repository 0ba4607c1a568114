import { expect, onTestFinished, test, vi } from "vitest";
import { LOUDNESS_ALGORITHM } from "../../../shared/music";
import { createLoudnessAnalyzer } from "./analyzer";
import { createLoudnessGainGraph } from "./gain-graph";
import { measureRecordingLoudness1950 } from "./measure";
import { createLoudnessStore, isValidLoudnessMeasurement1950, loudnessGain1950 } from "./measurements";
import { createLoudnessMeter, type LoudnessMeasurement1950 } from "./meter";
import { followOutputDevice } from "./output-device";

const RATE = 48_000;

function sine(frames: number, frequency: number, level = 1, phase = 0): Float32Array<ArrayBuffer> {
  return Float32Array.from(
    { length: frames },
    (_, i) => level * Math.sin((2 * Math.PI * frequency * i) / RATE + phase),
  );
}

function measure(channels: Float32Array[], pieces = 1): LoudnessMeasurement1950 {
  const meter = createLoudnessMeter(channels.length);
  const length = Math.ceil((channels[0]?.length ?? 0) / pieces);
  for (let i = 0; i < pieces; i++)
    meter.take(channels.map((all) => all.subarray(i * length, (i + 1) * length)));
  return meter.finish();
}

const measurement = (
  lufs: number | null,
  truePeakDb: number | null,
  duration = 60,
): LoudnessMeasurement1950 => ({
  algorithm: LOUDNESS_ALGORITHM,
  lufs,
  truePeakDb,
  samplePeak: 1,
  duration,
  channels: 2,
});

test("a sine is as loud as the standard says, however it is cut", () => {
  const tone = sine(2 * RATE, 997);
  expect(measure([tone]).lufs).toBeCloseTo(-3.01, 1);
  expect(measure([tone, tone]).lufs).toBeCloseTo(0, 1);
  expect(measure([tone, tone], 7)).toEqual(measure([tone, tone]));
});

test("peaks between the samples, silence and short sounds", () => {
  const between = measure([sine(RATE, RATE / 4, 1, Math.PI / 4)]);
  expect(between.samplePeak).toBeCloseTo(Math.SQRT1_2, 3);
  expect(Math.abs(between.truePeakDb ?? 9)).toBeLessThan(0.1);
  expect(measure([new Float32Array(RATE)])).toMatchObject({ lufs: null, truePeakDb: null, samplePeak: 0 });
  expect(measure([sine(19_199, 997)]).lufs).toBeNull();
  expect(measure([sine(19_200, 997)]).lufs).not.toBeNull();
  expect(() => measure([Float32Array.of(0, Number.NaN)])).toThrow();
});

test.each([
  [-23, -10, 5],
  [-8, -0.1, -10],
  [-30, -3, 1],
  [-50, -40, 18],
  [null, -3, 0],
])("%d LUFS with a peak of %d dB play %d dB louder", (lufs, peak, gain) => {
  expect(loudnessGain1950(measurement(lufs, peak))).toBeCloseTo(gain);
  expect(loudnessGain1950(measurement(lufs, peak, 0.3))).toBe(0);
});

function waveFile(samples: Float32Array): Blob {
  const header = new DataView(new ArrayBuffer(44));
  const write = (offset: number, text: string) => {
    for (const [i, letter] of [...text].entries()) header.setUint8(offset + i, letter.charCodeAt(0));
  };
  write(0, "RIFF");
  header.setUint32(4, 36 + samples.byteLength, true);
  write(8, "WAVEfmt ");
  header.setUint32(16, 16, true);
  header.setUint16(20, 3, true);
  header.setUint16(22, 1, true);
  header.setUint32(24, RATE, true);
  header.setUint32(28, RATE * 4, true);
  header.setUint16(32, 4, true);
  header.setUint16(34, 32, true);
  write(36, "data");
  header.setUint32(40, samples.byteLength, true);
  return new Blob([header, samples as Float32Array<ArrayBuffer>], { type: "audio/wav" });
}

const createWorker = () => new Worker(new URL("./loudness-worker.ts", import.meta.url), { type: "module" });

test("a recording is fetched, decoded and measured in the worker", async () => {
  const url = URL.createObjectURL(waveFile(sine(2 * RATE, 997, 0.5)));
  const result = await measureRecordingLoudness1950({ url }, new AbortController().signal, createWorker);
  expect(isValidLoudnessMeasurement1950(result)).toBe(true);
  expect(result.lufs).toBeCloseTo(-9.03, 1);
  await expect(
    measureRecordingLoudness1950({ url, durationSec: 2401 }, new AbortController().signal, createWorker),
  ).rejects.toThrow("Long recording");
});

test("each recording is measured once, in turn, and known again after a restart", async () => {
  const key = crypto.randomUUID().replaceAll("-", "").repeat(2);
  let runs = 0;
  const analyzer = createLoudnessAnalyzer(async () => {
    runs += 1;
    return measurement(-20, -5);
  });
  const source = { url: "", analysisKey1950: key };
  const { signal } = new AbortController();
  const cancelled = new AbortController();
  const refusal = expect(
    analyzer.get({ url: "", analysisKey1950: "f".repeat(64) }, cancelled.signal),
  ).rejects.toThrow();
  cancelled.abort();
  const [first, second] = await Promise.all([analyzer.get(source, signal), analyzer.get(source, signal)]);
  expect([first, runs]).toEqual([second, 1]);
  await refusal;
  expect(analyzer.inMemory(source)).toEqual(first);
  expect(await createLoudnessStore().readLoudnessMeasurement1950(key)).toEqual(first);
  expect(await analyzer.get({ url: "", analysisKey1950: key.toUpperCase() }, signal)).toBeNull();
});

test("the gain acts on an attached element alone", async () => {
  const graph = createLoudnessGainGraph();
  const element = new Audio();
  graph.set(element, measurement(-28, -30), true, true);
  expect(graph.factor(element)).toBe(1);
  await graph.attach([element]);
  graph.set(element, measurement(-28, -30), true, true);
  await expect.poll(() => graph.factor(element)).toBeCloseTo(10 ** 0.5, 2);
  graph.close();
});

test("the gains rest while nothing sounds, until the next title", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const suspend = vi.spyOn(AudioContext.prototype, "suspend");
  onTestFinished(() => {
    vi.useRealTimers();
    suspend.mockRestore();
  });
  const graph = createLoudnessGainGraph();
  const element = new Audio();
  await graph.attach([element]);
  const paused = vi.spyOn(element, "paused", "get").mockReturnValue(false);
  vi.advanceTimersByTime(60_000);
  expect(suspend).not.toHaveBeenCalled();

  paused.mockReturnValue(true);
  element.dispatchEvent(new Event("pause"));
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  const context = suspend.mock.contexts[0] as AudioContext;
  await expect.poll(() => context.state).toBe("suspended");
  graph.resume();
  await expect.poll(() => context.state).toBe("running");
  graph.close();
});

test("a context that lost its device is given it again when there is one", async () => {
  const context = new AudioContext();
  const ended = new AbortController();
  const devices = vi.spyOn(navigator.mediaDevices, "enumerateDevices");
  const sinks = vi.spyOn(context, "setSinkId").mockResolvedValue();
  onTestFinished(async () => {
    ended.abort();
    vi.restoreAllMocks();
    await context.close();
  });
  const speakers = [{ kind: "audiooutput" }] as MediaDeviceInfo[];
  devices.mockResolvedValue(speakers);
  const onReturn = vi.fn();
  let isSilent = false;
  const silent = vi.fn(() => isSilent);
  followOutputDevice(context, silent, onReturn, ended.signal);
  await expect.poll(() => devices.mock.calls.length).toBe(1);

  devices.mockResolvedValue([]);
  context.dispatchEvent(new Event("error"));
  await expect.poll(() => devices.mock.calls.length).toBeGreaterThan(2);
  expect(sinks).not.toHaveBeenCalled();
  devices.mockResolvedValue(speakers);
  await expect.poll(() => onReturn.mock.calls.length).toBe(1);
  expect(sinks.mock.calls).toEqual([[{ type: "none" }], [""]]);

  // A computer without speakers isn't asked for them all night, but hears of new ones.
  isSilent = true;
  devices.mockClear();
  silent.mockClear();
  context.dispatchEvent(new Event("error"));
  await expect.poll(() => silent.mock.calls.length).toBeGreaterThan(1);
  expect(devices).not.toHaveBeenCalled();
  navigator.mediaDevices.dispatchEvent(new Event("devicechange"));
  await expect.poll(() => onReturn.mock.calls.length).toBe(2);
});
