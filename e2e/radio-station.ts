/** A radio station of the test's own. */
import { execFileSync } from "node:child_process";
import type { ServerResponse } from "node:http";

const BYTES_A_SECOND = 16_000;
const STEPS_A_SECOND = 10;

interface Station {
  answer(response: ServerResponse): void;
  listeners(): number;
}

/** Sends one tone for ever: at first enough to start with, then only as fast as it plays. */
export function createStation(hertz: number): Station {
  const tone = ["-f", "lavfi", "-i", `sine=frequency=${hertz}:duration=10`, "-af", "volume=12dB"];
  const mp3 = [
    "-b:a",
    `${(BYTES_A_SECOND * 8) / 1000}k`,
    "-write_xing",
    "0",
    "-id3v2_version",
    "0",
    "-f",
    "mp3",
  ];
  const music = execFileSync("ffmpeg", ["-v", "error", ...tone, ...mp3, "-"]);
  let listeners = 0;
  function answer(response: ServerResponse): void {
    listeners++;
    response.writeHead(200, { "Content-Type": "audio/mpeg" });
    let sent = 0;
    function send(length: number): void {
      const start = sent % music.length;
      response.write(music.subarray(start, start + length));
      sent += Math.min(length, music.length - start);
    }
    send(BYTES_A_SECOND * 4);
    const timer = setInterval(send, 1000 / STEPS_A_SECOND, BYTES_A_SECOND / STEPS_A_SECOND);
    response.on("close", () => {
      listeners--;
      clearInterval(timer);
    });
  }
  return { answer, listeners: () => listeners };
}
