/** Asks Windows what only its own scripting shell can tell. */
import { execFile } from "node:child_process";
import { join } from "node:path";
import { promisify } from "node:util";

const TIMEOUT_MS = 5000;
const MOST_OUTPUT = 64 * 1024;

// Without it Windows answers in the code page of its console, and names lose their letters.
const UTF8_OUTPUT = "[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false";

interface PowerShellOptions {
  /** The most that the script may print, in bytes. */
  readonly maxBuffer?: number;
  readonly env?: NodeJS.ProcessEnv;
}

/** The value that a script prints as JSON. The script is always the program's own text, never put together. */
export async function queryPowerShell(
  script: string,
  { maxBuffer = MOST_OUTPUT, env = process.env }: PowerShellOptions = {},
): Promise<unknown> {
  const running = promisify(execFile)(
    powerShellProgram(env),
    ["-NoLogo", "-NoProfile", "-NonInteractive", "-Command", `${UTF8_OUTPUT}\n${script}`],
    { env, maxBuffer, timeout: TIMEOUT_MS, windowsHide: true },
  );
  // The shell may wait for the end of its input before it ends itself.
  running.child.stdin?.end();
  const { stdout } = await running;
  return JSON.parse(stdout.replace(/^\uFEFF/, ""));
}

/** The shell that came with Windows, and no other one of its name. */
export function powerShellProgram(env: NodeJS.ProcessEnv): string {
  const windows = env.SystemRoot || "C:\\Windows";
  return join(windows, "System32", "WindowsPowerShell", "v1.0", "powershell.exe");
}
