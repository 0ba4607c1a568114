/**
 * Loaded before a program: ends it like a power cut just before its n-th move or removal of a file, or lets that one
 * fail as on a full disk.
 */
const fs = require("node:fs");
const { syncBuiltinESMExports } = require("node:module");

const { STOP_AT, STOP_BELOW: below, STOP_WITH: code } = process.env;
let left = Number(STOP_AT);

function mayStop(paths) {
  if (!paths.some((path) => typeof path === "string" && path.startsWith(below))) return;
  left -= 1;
  if (left !== 0) return;
  if (code) throw Object.assign(new Error(`${code}: stopped`), { code });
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
const { openSync } = fs;
fs.openSync = (path, flags, mode) => {
  if (flags === "wx" && String(path).includes("PENDING")) mayStop([path]);
  return openSync(path, flags, mode);
};
syncBuiltinESMExports();
