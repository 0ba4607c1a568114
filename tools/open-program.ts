/** Builds the program, makes its data the first time, opens it and ends with it. */
import { spawn } from "node:child_process";
import { createRequire } from "node:module";
import { constants } from "node:os";
import { join } from "node:path";
import { build, hostFolder, programFolder } from "./build";
import { ensureData } from "./program-data";

console.log("Building Klangfach …");
await build();
await ensureData(programFolder);

const environment = { ...process.env };
if (process.platform === "linux" && !environment.DISPLAY && !environment.WAYLAND_DISPLAY) {
  environment.KLANGFACH_HEADLESS = "1";
  console.log("There is no display here: Klangfach runs without a window until it is stopped (Ctrl+C).");
}
console.log("Opening it. Its data lies in out/Klangfach/Daten.");
const isWindows = process.platform === "win32";
const [command, start] = isWindows
  ? // Electron's package gives the path of its program, which it fetches the first time.
    [createRequire(import.meta.url)("electron"), hostFolder]
  : [process.execPath, join(hostFolder, "main-chromium.js")];
const { KLANGFACH_TOOLS: toolsPort } = environment;
const switches = isWindows && toolsPort ? [`--remote-debugging-port=${toolsPort}`] : [];
const program = spawn(command, [...switches, start], { env: environment, stdio: "inherit" });

for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
  // Windows can hand no signal on, it can only end a program.
  process.on(signal, () => program.kill(isWindows ? "SIGKILL" : signal));
}
program.on("exit", (code, signal) => {
  process.exit(code ?? 128 + constants.signals[signal ?? "SIGTERM"]);
});
