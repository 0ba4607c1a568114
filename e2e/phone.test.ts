import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { expect, test } from "vitest";

/** A private network that only the test's own processes see, whatever the machine is connected to. */
const NETWORK = [
  "ip link set lo up",
  "ip link add v0 type veth peer name v1",
  "ip addr add 192.168.77.1/24 dev v0",
  "ip link set v0 up",
  "ip link set v1 up",
].join(" && ");
const inNetwork = (command: string) => ["-rn", "sh", "-c", `${NETWORK} && ${command}`];
const mayHaveNetwork =
  process.env.KLANGFACH_TEST_WINDOWS === undefined && spawnSync("unshare", inNetwork("true")).status === 0;

test.skipIf(!mayHaveNetwork)(
  "a phone pairs, takes the collection, changes a title and hands it back (needs a network namespace)",
  async () => {
    const journey = join(import.meta.dirname, "phone-journey.ts");
    const child = spawn("unshare", inNetwork(`exec "${process.execPath}" --import tsx "${journey}"`));
    let output = "";
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding("utf8").on("data", (text: string) => {
        output += text;
      });
    }
    const [code] = await once(child, "close");
    expect(code, output).toBe(0);
  },
);
