/** `npm run NAME` for the commands below: installs what is missing for it, then does it. Without a name that is all. */
import { fileURLToPath } from "node:url";
import { setUp } from "./setup.mjs";

/** What makes Windows programs and a set-up program of them on any Linux, and the licences of what they carry. */
const RELEASE_PACKAGES = ["gcc-mingw-w64-x86-64-win32", "nsis", "tesseract-ocr"];

/** Each with its program, and the Debian packages that only it needs. */
const COMMANDS = {
  bench: ["bench/run.ts", "xdotool", "xvfb"],
  build: ["build.ts"],
  package: ["package/package-release.ts", ...RELEASE_PACKAGES],
  "random-user": ["random-user/run.ts"],
  start: ["open-program.ts"],
  "test:windows": ["windows/run-tests.ts", ...RELEASE_PACKAGES, "wine", "wine64"],
  "try-services": ["try-services.ts"],
  watch: ["watch.ts"],
};

const [node, , name, ...words] = process.argv;
const [program, ...packages] = COMMANDS[name] ?? [];
setUp(packages);
if (!program) process.exit();
const file = new URL(program, import.meta.url);
// As if it had been started by itself.
process.argv = [node, fileURLToPath(file), ...words];
// Whoever ends npm ends only the shell that stands between the two.
const { ppid: shell } = process;
const look = setInterval(() => {
  if (process.ppid === shell) return;
  // A second signal would end what is just being ended in good order.
  clearInterval(look);
  process.kill(process.pid, "SIGTERM");
}, 1000).unref();
(await import("tsx/esm/api")).register();
await import(file.href);
