import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { waitFor } from "../../shared/testing/wait";
import { testFolder } from "../files/testing/test-folder";
import { fakePowerShell } from "../processes/testing/fake-powershell";
import { linuxTest } from "../testing/linux-test";
import { createScreenAwake1800 } from "./screen-awake";
import { screenAwakeScript } from "./screen-awake-script";

function awake(lines: string, platform: NodeJS.Platform = "win32") {
  const env = fakePowerShell(lines);
  const power = { start: vi.fn(() => 7), stop: vi.fn(), isStarted: () => true };
  const onError = vi.fn();
  const userDataPath = testFolder();
  const service = createScreenAwake1800({ power, userDataPath, onError, platform, env });
  const read = (name: string) => readFileSync(join(env.SystemRoot, name), "utf8");
  return { onError, power, read, service, userDataPath };
}

linuxTest("display and screensaver rest while the program runs, and are put back at its end", async () => {
  const { onError, power, read, service, userDataPath } = awake(
    `read -r line; printf %s "$line" > "$SystemRoot/request"; echo DIZ_SCREEN_READY; read -r line; echo done > "$SystemRoot/end"`,
  );
  service.start();
  service.start();
  expect(power.start.mock.calls).toEqual([["prevent-display-sleep"]]);
  await waitFor(() =>
    expect(JSON.parse(read("request"))).toEqual({
      parentPid: process.pid,
      recoveryPath: join(userDataPath, "screen-awake1800-recovery.json"),
    }),
  );
  service.stop();
  service.stop();
  await waitFor(() => expect(read("end")).toBe("done\n"));
  expect(power.stop.mock.calls).toEqual([[7]]);
  expect(onError).not.toHaveBeenCalled();
});

linuxTest("a helper that keeps failing is started three times, and its failure told once", async () => {
  const { onError, read, service } = awake(
    `echo start >> "$SystemRoot/starts"; echo "DIZ_SCREEN_ERROR: Cannot suspend the screensaver."`,
  );
  service.start();
  await waitFor(() =>
    expect(onError.mock.calls).toEqual([["DIZ_SCREEN_ERROR: Cannot suspend the screensaver."]]),
  );
  expect(read("starts")).toBe("start\n".repeat(3));
  service.stop();
});

test("the helper notes what it changes before it does, and holds nothing of the user's", () => {
  const order = ["WriteAllText($recoveryPath", "Set-ScreenSaver $false", "0x80000003", "DIZ_SCREEN_READY"];
  const places = order.map((step) => screenAwakeScript.indexOf(step));
  expect(places).toEqual([...places].sort((a, b) => a - b));
  expect(places[0]).toBeGreaterThan(0);
});
