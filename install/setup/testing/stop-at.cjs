/**
 * Loaded before a program: lets its n-th move or removal of a file fail as on a full disk. It can also refuse all that
 * follow, as a folder without rights does, or each that concerns one file, as long as another program holds that, or end
 * the program there. Or it refuses none, and keeps before each of them what a power cut would leave.
 */
const fs = require("node:fs");
const { syncBuiltinESMExports } = require("node:module");
const { join } = require("node:path");
const timers = require("node:timers/promises");

const { STOP_AT, STOP_BELOW: below, STOP_KEEPS: kept } = process.env;
const { STOP_HELD: held, STOP_LASTS: lasts, STOP_WITH: code } = process.env;
let left = Number(STOP_AT);
let step = 0;

// Nobody waits for what never changes.
if (lasts || held) timers.setTimeout = () => Promise.resolve();

function mayStop(paths) {
  const path = paths.findLast((path) => typeof path === "string" && path.startsWith(below));
  if (path === undefined) return;
  if (kept) {
    step += 1;
    return fs.cpSync(below, join(kept, String(step)), { recursive: true });
  }
  left -= 1;
  if (path !== held && left !== 0 && !(lasts && left < 0)) return;
  if (code) throw Object.assign(new Error(`${code}: stopped, rename '${path}'`), { code });
  process.kill(process.pid, "SIGKILL");
}

for (const [owner, name] of [
  [fs, "renameSync"],
  [fs, "rmSync"],
  [fs.promises, "rename"],
]) {
  const original = owner[name];
  owner[name] = (...words) => {
    mayStop(words);
    return original(...words);
  };
}
syncBuiltinESMExports();
