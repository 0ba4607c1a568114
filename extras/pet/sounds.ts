/** The two sounds of the guest, computed anew for each time they are heard. Where no sound can be made, there is none. */
import { isSpectrumAudioActive1605 } from "../spectrum/engine";
import { petRandom2000 } from "./random";
import { clamp } from "./rooms";

const GROWL_SECONDS = 0.95;
const THUD_SECONDS = 0.43;
/** How long the browser may take to let a sound out. */
const PATIENCE_MS = 250;

const wave = (turns: number) => Math.sin(2 * Math.PI * turns);

export function synthesizeGrowl2000(sampleRate: number): Float32Array<ArrayBuffer> {
  const rate = clamp(sampleRate, 8000, 96_000);
  const draw = petRandom2000(1980);
  let noise = 0;
  return new Float32Array(Math.round(GROWL_SECONDS * rate)).map((_, index) => {
    const t = index / rate;
    const white = 2 * draw() - 1;
    noise = (noise + 0.065 * white) / 1.065;
    const envelope = Math.sin((Math.PI * t) / GROWL_SECONDS) ** 1.7;
    const rising = wave(58 * t + 7 * t * t);
    const trembling = Math.sin(2 * Math.PI * 113 * t + 2 * wave(9 * t));
    return envelope * (0.2 * rising + 0.08 * trembling + 0.36 * noise) * (0.85 + 0.15 * wave(7 * t));
  });
}

function synthesizeThud(rate: number): Float32Array<ArrayBuffer> {
  return new Float32Array(Math.round(THUD_SECONDS * rate)).map((_, index) => {
    const t = index / rate;
    const white = 2 * Math.random() - 1;
    const body = 0.1 * wave(66 * t) * Math.exp(-23 * t);
    const glass = (0.057 * white + 0.023 * wave(1372 * t)) * Math.exp(-28 * t);
    return Math.min(1, t / 0.006) * (body + glass);
  });
}

interface Sound {
  context: AudioContext;
  /** Plays the samples through the given nodes. */
  start(samples: Float32Array<ArrayBuffer>, ...chain: AudioNode[]): void;
  /** Ends it for good; only the first call does anything. */
  stop(): void;
}

/** Each sound has its own audio graph, which ends with it. */
function createSound(): Sound {
  const context = new AudioContext({ latencyHint: "interactive" });
  let source: AudioBufferSourceNode | undefined;
  let hasEnded = false;
  function stop(): void {
    if (hasEnded) return;
    hasEnded = true;
    source?.stop();
    context.close().catch(() => undefined);
  }
  return {
    context,
    stop,
    start(samples, ...chain) {
      const buffer = context.createBuffer(1, samples.length, context.sampleRate);
      buffer.copyToChannel(samples, 0);
      const player = new AudioBufferSourceNode(context, { buffer });
      let last: AudioNode = player;
      for (const node of [...chain, context.destination]) last = last.connect(node);
      player.onended = stop;
      player.start();
      source = player;
    },
  };
}

const silence = () => {};

/** Asks the guard once the sound could begin, since that may take a moment. */
export async function playGrowl2000(guard = () => true): Promise<{ started: boolean; stop: () => void }> {
  let sound: Sound | undefined;
  try {
    sound = createSound();
    const { context, start, stop } = sound;
    if (context.state !== "running") {
      await Promise.race([context.resume(), new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
    }
    if (context.state === "running" && guard()) {
      start(
        synthesizeGrowl2000(context.sampleRate),
        new BiquadFilterNode(context, { type: "lowpass", frequency: 300, Q: 0.55 }),
        new GainNode(context, { gain: 0.38 }),
      );
      return { started: true, stop };
    }
  } catch {
    // The visit goes on in silence.
  }
  sound?.stop();
  return { started: false, stop: silence };
}

/** Gives what ends it. */
export function playImpactThud2000(): () => void {
  if (isSpectrumAudioActive1605()) return silence;
  let sound: Sound | undefined;
  try {
    sound = createSound();
    sound.start(synthesizeThud(sound.context.sampleRate));
    return sound.stop;
  } catch {
    sound?.stop();
    return silence;
  }
}
