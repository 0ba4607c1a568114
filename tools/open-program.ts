/** Builds the program, makes its data the first time, opens it and ends with it. */
import { spawn } from "node:child_process";
import { constants } from "node:os";
import { join } from "node:path";
import { build, hostFolder, programFolder, repository } from "./build";
import { ensureData } from "./program-data";

await build();
ensureData(programFolder);

const environment = { ...process.env };
if (process.platform === "linux" && !environment.DISPLAY && !environment.WAYLAND_DISPLAY) {
  environment.KLANGFACH_HEADLESS = "1";
  console.log("There is no display here: Klangfach runs without a window until it is stopped (Ctrl+C).");
}
const command =
  process.platform === "win32"
    ? [join(repository, "node_modules/electron/cli.js"), hostFolder]
    : [join(hostFolder, "main-chromium.js")];
const program = spawn(process.execPath, command, { env: environment, stdio: "inherit" });

for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
  process.on(signal, () => program.kill(signal));
}
program.on("exit", (code, signal) => {
  process.exit(code ?? 128 + constants.signals[signal ?? "SIGTERM"]);
});
