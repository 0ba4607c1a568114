/** A player with a clock and audio elements of its own, for tests of its timing. */
import type { LoudnessGainGraph1950 } from "../../loudness/gain-graph";
import { createMusicPlayerEngine } from "../engine";
import type { MusicPlayerOptions1500, PlayerSource } from "../player";

interface Timer {
  at: number;
  every?: number;
  run(): void;
}

/** A clock that only goes on when it is told to. */
function createClock() {
  let now = 0;
  let last = 0;
  const timers = new Map<number, Timer>();
  const add = (run: () => void, delay: number, every?: number) => {
    last += 1;
    timers.set(last, { at: now + delay, run, ...(every && { every }) });
    return last;
  };
  const channel = new MessageChannel();
  /** Lets all promises run on; a time-out would take milliseconds each time. */
  const settle = () =>
    new Promise<void>((resolve) => {
      channel.port1.onmessage = () => resolve();
      channel.port2.postMessage(undefined);
    });
  return {
    now: () => now,
    setTimeout: (run: () => void, delay: number) => add(run, delay),
    setInterval: (run: () => void, delay: number) => add(run, delay, delay),
    clearTimeout: (timer?: number) => void timers.delete(timer ?? 0),
    clearInterval: (timer?: number) => void timers.delete(timer ?? 0),
    settle,
    /** Nothing waits for its time. */
    isAtRest: () => timers.size === 0,
    /** Lets time pass in small steps, with everything that waits for it. */
    async pass(seconds: number, moving: readonly FakeAudio[] = []) {
      const end = now + seconds * 1000;
      while (now < end) {
        now = Math.min(end, now + 50);
        for (const audio of moving) audio.advance(0.05);
        for (const [id, timer] of [...timers]) {
          if (timer.at > now || !timers.has(id)) continue;
          if (timer.every) timer.at += timer.every;
          else timers.delete(id);
          timer.run();
        }
        await settle();
      }
    },
  };
}

/** Stands for an audio element: it knows its length by its address, "<name>#<seconds>". */
class FakeAudio extends EventTarget {
  preload = "";
  volume = 1;
  paused = true;
  ended = false;
  readyState = 0;
  duration = Number.NaN;
  currentTime = 0;
  refusal: Error | undefined;
  address = "";

  set src(address: string) {
    this.address = address;
  }
  removeAttribute(): void {
    this.address = "";
  }
  load(): void {
    Object.assign(this, { readyState: 0, duration: Number.NaN, currentTime: 0, ended: false, paused: true });
    const { address } = this;
    if (!address) return;
    queueMicrotask(() => {
      if (this.address !== address) return;
      if (address.startsWith("broken")) {
        this.say("error");
        return;
      }
      this.duration = Number(address.split("#")[1] ?? 100);
      this.readyState = 4;
      this.say("loadedmetadata");
      this.say("canplay");
    });
  }
  async play(): Promise<void> {
    if (this.refusal) throw this.refusal;
    this.paused = false;
    this.ended = false;
    this.say("playing");
  }
  pause(): void {
    this.paused = true;
  }
  advance(seconds: number): void {
    if (this.paused || this.ended) return;
    this.currentTime = Math.min(this.duration, this.currentTime + seconds);
    if (this.currentTime < this.duration) return;
    this.ended = true;
    this.paused = true;
    // In this order, and all of them when the element is paused already.
    for (const event of ["timeupdate", "pause", "ended"]) this.say(event);
  }
  say(event: string): void {
    this.dispatchEvent(new Event(event));
  }
}

/** For elements that make no sound. */
export const silentGains: LoudnessGainGraph1950 = {
  attach: async () => {},
  factor: () => 1,
  tap: () => undefined,
  resume() {},
  set() {},
  approachEnd: () => undefined,
  follow() {},
  close() {},
};

/** Titles are asked for by their ids; `files` names the addresses of a title, the best first. */
export function createTestPlayer(
  files: Readonly<Record<string, readonly string[]>> = {},
  options: MusicPlayerOptions1500 = {},
) {
  const clock = createClock();
  const elements: FakeAudio[] = [];
  const asked: string[] = [];
  const released: string[] = [];
  const player = createMusicPlayerEngine(
    async (id, excluded): Promise<PlayerSource> => {
      asked.push(id);
      const url = (files[id] ?? [`${id}#100`]).find((address) => !excluded.includes(address));
      if (url === undefined) throw Object.assign(new Error("Gone"), { code: "not_found" });
      const durationSec = Number(url.split("#")[1] ?? 100);
      return { url, locationId: url, durationSec, release1970: () => released.push(url) };
    },
    {
      ...clock,
      createAudio: () => {
        const audio = new FakeAudio();
        elements.push(audio);
        return audio as unknown as HTMLAudioElement;
      },
      playbackGain: silentGains,
      ...options,
    },
  );
  return {
    player,
    clock,
    elements: elements as [FakeAudio, FakeAudio],
    asked,
    released,
    pass: (seconds: number) => clock.pass(seconds, elements),
  };
}
