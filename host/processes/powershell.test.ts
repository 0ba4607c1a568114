import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { testFolder } from "../files/testing/test-folder";
import { linuxTest } from "../testing/linux-test";
import { queryPowerShell } from "./powershell";
import { fakePowerShell } from "./testing/fake-powershell";

linuxTest(
  "a script arrives whole, its input is at an end, and its answer is read without the byte order mark",
  async () => {
    const env = fakePowerShell(
      `cat; printf '%s\\n' "$@" > "$SystemRoot/arguments"; printf '\\357\\273\\277[{"path":"Z:\\\\\\\\","kind":"Müsik"}]\\r\\n'`,
    );
    const script = "Get-Item 'a b'\n$x | % { $_ }";
    expect(await queryPowerShell(script, { env })).toEqual([{ path: "Z:\\", kind: "Müsik" }]);
    const given = readFileSync(join(env.SystemRoot, "arguments"), "utf8");
    expect(given).toMatch(/^-NoLogo\n-NoProfile\n-NonInteractive\n-Command\n/);
    expect(given).toContain(`\n${script}\n`);
  },
);

linuxTest.each([
  ["fails", "echo '[]'; exit 1"],
  ["says too much", "head -c 70000 /dev/zero | tr '\\0' ' '; echo '[]'"],
  ["speaks no JSON", "echo Access denied"],
])("a script that %s gives no answer", async (_, lines) => {
  await expect(queryPowerShell("", { env: fakePowerShell(lines) })).rejects.toThrow();
});

linuxTest("a computer without the shell gives no answer", async () => {
  await expect(queryPowerShell("", { env: { SystemRoot: testFolder() } })).rejects.toThrow("ENOENT");
});
