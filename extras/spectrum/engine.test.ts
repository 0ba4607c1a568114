import { afterEach, expect, test, vi } from "vitest";
import { SPECTRUM_CHANNEL, type SpectrumMessage } from "../../shared/spectrum";
import { spectrumBands1605 } from "./bands";
import { registerSpectrumSource1605, setSpectrumPlayback1605 } from "./engine";
import { getSpectrumFrame1605, subscribeSpectrumFrame1605 } from "./frames";
import { toneFile } from "./testing/tone-file";

const elements = HTMLMediaElement.prototype as HTMLMediaElement & { captureStream(): MediaStream };
const ends: (() => unknown)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

async function playTone(hertz: number, tap?: () => AudioNode): Promise<HTMLAudioElement> {
  const audio = new Audio(URL.createObjectURL(toneFile(hertz, 30)));
  ends.push(() => audio.pause(), registerSpectrumSource1605(audio, undefined, undefined, tap));
  await audio.play();
  return audio;
}

function loudestBand(): number | undefined {
  const { bands, status } = getSpectrumFrame1605();
  return status === "live" ? spectrumBands1605[bands.indexOf(Math.max(...bands))] : undefined;
}

test("what plays is shown while its loudness is levelled, at every volume, and after a new title", async () => {
  const capture = vi.spyOn(elements, "captureStream");
  ends.push(() => capture.mockRestore());
  const context = new AudioContext();
  const levelled = new AnalyserNode(context, { fftSize: 2048 });
  const sound = new GainNode(context);
  sound.connect(new GainNode(context, { gain: 0.5 })).connect(levelled);
  levelled.connect(context.destination);
  ends.push(() => context.close());
  const audio = await playTone(2000, () => sound);
  context.createMediaElementSource(audio).connect(sound);
  const heardLevel = () => {
    const samples = new Float32Array(levelled.fftSize);
    levelled.getFloatTimeDomainData(samples);
    return Math.max(...samples);
  };
  ends.push(subscribeSpectrumFrame1605(() => {}));

  await expect.poll(loudestBand).toBe(2000);
  await expect.poll(() => getSpectrumFrame1605().peakDb).toBeGreaterThan(-7);
  await expect.poll(heardLevel).toBeCloseTo(0.25, 1);
  audio.volume = 0.1;
  await expect.poll(() => getSpectrumFrame1605().peakDb).toBeCloseTo(-26, 0);
  await expect.poll(() => Math.max(...getSpectrumFrame1605().bands)).toBeGreaterThan(0.7);

  audio.src = URL.createObjectURL(toneFile(125, 30));
  await audio.play();
  await expect.poll(loudestBand).toBe(125);
  // Each capture would leave some memory behind.
  expect(capture).not.toHaveBeenCalled();
  audio.volume = 0;
  await expect.poll(() => getSpectrumFrame1605().peakDb).toBe(-96);
  await expect.poll(loudestBand).toBe(125);

  // A station fades in beside the music.
  audio.volume = 1;
  const station = await playTone(800);
  await expect.poll(() => getSpectrumFrame1605().bands.filter((level) => level > 0.7).length).toBe(2);
  audio.pause();
  await expect.poll(loudestBand).toBe(800);
  station.pause();
  await expect.poll(() => getSpectrumFrame1605()).toMatchObject({ status: "idle", bands: Array(18).fill(0) });
});

test("all titles of an element that is captured share one stream, which keeps none of the earlier ones", async () => {
  const capture = vi.spyOn(elements, "captureStream");
  ends.push(() => capture.mockRestore());
  const audio = await playTone(500);
  ends.push(subscribeSpectrumFrame1605(() => {}));
  await expect.poll(loudestBand).toBe(500);
  for (const hertz of [2000, 125, 800]) {
    audio.src = URL.createObjectURL(toneFile(hertz, 30));
    await audio.play();
    await expect.poll(loudestBand).toBe(hertz);
  }
  expect(capture).toHaveBeenCalledOnce();
  const stream: MediaStream = capture.mock.results[0]?.value;
  expect(stream.getTracks()).toHaveLength(1);
  // Once more from the beginning after its end.
  audio.currentTime = audio.duration - 0.2;
  await expect.poll(() => audio.ended).toBe(true);
  audio.currentTime = 0;
  await audio.play();
  await expect.poll(loudestBand).toBe(800);
  // Nor does the sound system that heard them stay.
  const close = vi.spyOn(AudioContext.prototype, "close");
  ends.push(() => close.mockRestore());
  audio.pause();
  await expect.poll(() => close.mock.calls.length).toBe(1);
});

test("the sound is analysed only while somebody looks, and sent only to a display window that is there", async () => {
  const capture = vi.spyOn(elements, "captureStream");
  ends.push(() => capture.mockRestore());
  const audio = await playTone(500);
  await expect.poll(() => audio.currentTime).toBeGreaterThan(0.5);
  expect(capture).not.toHaveBeenCalled();

  const frames: SpectrumMessage[] = [];
  const display = new BroadcastChannel(SPECTRUM_CHANNEL);
  display.onmessage = ({ data }) => frames.push(data);
  ends.push(() => display.close());
  display.postMessage({ kind: "hello" } satisfies SpectrumMessage);
  const playback = { recordId: "a", title: "Abendrot", artist: "", elapsed: Number.NaN, duration: -1 };
  setSpectrumPlayback1605({ ...playback, playing: true, loading: false, radio: false });
  await expect
    .poll(() => frames.at(-1))
    .toMatchObject({
      kind: "frame",
      frame: { status: "live", playback: { title: "Abendrot", elapsed: 0, duration: 0 } },
    });
  document.documentElement.dataset.theme = "red";
  window.dispatchEvent(new CustomEvent("kf-header-settings1950"));
  expect(getSpectrumFrame1605().theme).toBe("red");
  // It fell silent without a word.
  await expect.poll(() => getSpectrumFrame1605()).toMatchObject({ status: "idle", secondary: false });
  const { length } = frames;
  const since = audio.currentTime;
  await expect.poll(() => audio.currentTime).toBeGreaterThan(since + 1);
  // One may still have been on its way; in a second there would be 25.
  expect(frames.length - length).toBeLessThan(5);
});
