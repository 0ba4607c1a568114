/**
 * A screen that nobody sees. Programs run on it as on a desk: they get keys and the mouse, and what counts is when their
 * picture changes, whatever they are made of.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import type { Rectangle } from "../../desktop/desktop";

export interface Screen extends AsyncDisposable {
  /** For the environment of the programs that are to show themselves here. */
  readonly display: string;
  /** Keys and mouse, in the words of `xdotool`. */
  act(words: string): void;
  /** How long the place took to show the last of what the work changed there. */
  measureChange(place: Rectangle, work: () => void): Promise<number>;
  /** When the place changed during the work, in milliseconds. */
  watchChanges(place: Rectangle, work: () => Promise<void>): Promise<number[]>;
}

/** The smaller a place, the more often it can be looked at. */
const POINTS_A_SECOND = 50_000_000;
const MOST_PICTURES = 400;
/** Whoever looks takes the picture for finished then. */
const REST_MS = 1500;
const LONGEST_MS = 60_000;

export async function openScreen(width: number, height: number): Promise<Screen> {
  const server = spawn(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", `${width}x${height}x24`, "-nolisten", "tcp"],
    {
      stdio: ["ignore", "ignore", "ignore", "pipe"],
    },
  );
  const [number] = await once(server.stdio[3] as Readable, "data");
  const display = `:${String(number).trim()}`;
  const hands = spawn("xdotool", ["-"], {
    env: { ...process.env, DISPLAY: display },
    stdio: ["pipe", "ignore", "inherit"],
  });

  /** Calls back for each change until the returned process ends, and resolves with the first picture. */
  async function watch(place: Rectangle, onChange: (time: number) => void): Promise<ChildProcess> {
    const size = `${place.width}x${place.height}`;
    const rate = Math.min(MOST_PICTURES, Math.round(POINTS_A_SECOND / (place.width * place.height)));
    const input = ["-f", "x11grab", "-draw_mouse", "0", "-framerate", `${rate}`];
    const eyes = spawn(
      "ffmpeg",
      [
        ["-loglevel", "fatal", ...input, "-video_size", size, "-i", `${display}+${place.x},${place.y}`],
        ["-fps_mode", "passthrough", "-f", "rawvideo", "-pix_fmt", "gray", "-"],
      ].flat(),
      { stdio: ["ignore", "pipe", "inherit"] },
    );
    const picture = Buffer.alloc(place.width * place.height);
    const last = Buffer.alloc(picture.length);
    let filled = 0;
    await new Promise<void>((resolve) => {
      let isFirst = true;
      eyes.stdout.on("data", (data: Buffer) => {
        for (let start = 0; start < data.length; ) {
          const taken = data.copy(picture, filled, start);
          start += taken;
          filled += taken;
          if (filled < picture.length) continue;
          filled = 0;
          if (!isFirst && !picture.equals(last)) onChange(performance.now());
          picture.copy(last);
          if (isFirst) resolve();
          isFirst = false;
        }
      });
    });
    return eyes;
  }

  return {
    display,
    act: (words) => hands.stdin.write(`${words}\n`),

    async measureChange(place, work) {
      let last = 0;
      const eyes = await watch(place, (time) => {
        last = time;
      });
      const start = performance.now();
      work();
      while (performance.now() - Math.max(last, start) < REST_MS || last === 0) {
        if (performance.now() - start > LONGEST_MS) throw new Error("Nothing to be seen");
        await pause(50);
      }
      eyes.kill();
      return last - start;
    },

    async watchChanges(place, work) {
      const times: number[] = [];
      const eyes = await watch(place, (time) => times.push(time));
      await work();
      eyes.kill();
      return times;
    },

    async [Symbol.asyncDispose]() {
      hands.stdin.end();
      server.kill();
      await once(server, "exit");
    },
  };
}
