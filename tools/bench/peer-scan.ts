/** The same scans by the music server MPD, which reads tags but digests nothing. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { setTimeout as pause } from "node:timers/promises";
import type { Row } from "./run";

export const PEER = "/usr/bin/mpd";
const POLL_MS = 50;

export async function* measurePeer(folder: string): AsyncIterable<Row> {
  const home = join(folder, "mpd");
  mkdirSync(home);
  const socketPath = join(home, "socket");
  const settings = {
    music_directory: join(folder, "Musik"),
    db_file: join(home, "database"),
    log_file: join(home, "log"),
    bind_to_address: socketPath,
    auto_update: "no",
  };
  const lines = Object.entries(settings).map(([name, value]) => `${name} "${value}"`);
  writeFileSync(
    join(home, "mpd.conf"),
    `${lines.join("\n")}\naudio_output {\n  type "null"\n  name "none"\n}\n`,
  );
  const server = spawn(PEER, ["--no-daemon", join(home, "mpd.conf")], { stdio: "ignore" });
  try {
    const start = performance.now();
    const ask = await connectPeer(socketPath);
    // Without a database it begins by itself.
    await updated(ask);
    yield {
      what: "MPD: first scan",
      milliseconds: performance.now() - start,
    };
    const again = performance.now();
    await ask("update");
    await updated(ask);
    yield {
      what: "MPD: scan of unchanged files",
      milliseconds: performance.now() - again,
    };
    const peak = /VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${server.pid}/status`, "utf8"))?.[1];
    yield { what: "MPD: memory at its peak", megabytes: Number(peak) / 1000 };
  } finally {
    server.kill();
    await once(server, "exit");
  }
}

type Ask = (command: string) => Promise<string[]>;

async function updated(ask: Ask): Promise<void> {
  while ((await ask("status")).some((line) => line.startsWith("updating_db"))) await pause(POLL_MS);
}

/** Waits until the server listens. Each command is answered by lines of which the last begins with OK or ACK. */
async function connectPeer(socketPath: string): Promise<Ask> {
  let socket = await openSocket(socketPath);
  while (!socket) {
    await pause(POLL_MS);
    socket = await openSocket(socketPath);
  }
  const lines = createInterface(socket)[Symbol.asyncIterator]();

  async function readAnswer(): Promise<string[]> {
    const answer: string[] = [];
    for (;;) {
      const { done, value } = await lines.next();
      if (done || value.startsWith("ACK")) throw new Error(`MPD: ${value}`);
      if (value.startsWith("OK")) return answer;
      answer.push(value);
    }
  }

  await readAnswer();
  return (command) => {
    socket.write(`${command}\n`);
    return readAnswer();
  };
}

async function openSocket(socketPath: string): Promise<Socket | undefined> {
  const socket = connect(socketPath);
  const [event] = await Promise.race([
    once(socket, "connect").then(() => ["connect"]),
    once(socket, "error").then(() => ["error"]),
  ]).catch(() => ["error"]);
  return event === "connect" ? socket : undefined;
}
