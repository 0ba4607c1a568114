import { chmodSync } from "node:fs";
import { join } from "node:path";
import { testFolder } from "../../files/testing/test-folder";

/** A Windows folder whose scripting shell does what the given shell lines do. */
export function fakePowerShell(lines: string): { SystemRoot: string; PATH: string } {
  const program = "System32/WindowsPowerShell/v1.0/powershell.exe";
  const SystemRoot = testFolder({ [program]: `#!/bin/sh\n${lines}\n` });
  chmodSync(join(SystemRoot, program), 0o755);
  return { SystemRoot, PATH: process.env.PATH ?? "" };
}
