/**
 * The way out for a program that runs as a Windows program under Wine: its browser and its test are programs of the
 * Linux side, which it has no pipes to, only the network.
 */
import { once } from "node:events";
import { connect } from "node:net";
import { createInterface } from "node:readline";
import type { ChromiumOptions, RunChromium } from "../chromium/chromium-process";

/** The first line of each connection; what follows belongs to the one that it asks for. */
export type LinuxSideRequest = { program: string } & (
  | { wants: "test" }
  | { wants: "chromium"; options: ChromiumOptions }
);

/**
 * `place` is a port and the name of this program. From here on messages of the test arrive as they do in a process that
 * the test forked.
 */
export async function reachLinuxSide(place: string): Promise<{ runChromium: RunChromium }> {
  const [port, program = ""] = place.split(" ");
  const open = (request: LinuxSideRequest) => {
    const socket = connect(Number(port), "127.0.0.1").on("error", () => {});
    socket.write(`${JSON.stringify(request)}\n`);
    return socket;
  };
  const test = open({ program, wants: "test" });
  await once(test, "connect");
  process.send = (message: unknown) => test.write(`${JSON.stringify(message)}\n`);
  createInterface({ input: test }).on("line", (line) => process.emit("message", JSON.parse(line), undefined));
  test.on("close", () => process.emit("disconnect"));
  return {
    runChromium(options) {
      const socket = open({ program, wants: "chromium", options });
      return {
        commands: socket,
        answers: socket,
        ended: new Promise((resolve) => socket.on("close", () => resolve(null))),
        errors: () => "",
        kill: () => void socket.destroy(),
      };
    },
  };
}
