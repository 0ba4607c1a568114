// Loaded by Node before everything else when it runs under Wine.
const { basename, dirname, join, resolve } = require("node:path");
const { pathToFileURL } = require("node:url");
const { isMainThread } = require("node:worker_threads");

// Wine refuses a connection whose idle time was set before it stands, as `fetch` does it.
require("node:net").Socket.prototype.setKeepAlive = function setKeepAlive() {
  return this;
};

// Wine would have the programs of all tests share one folder.
if (process.env.KLANGFACH_LINUX_SIDE) process.env.TEMP = process.env.KLANGFACH_TEMP;

// Under the program's name Node stands in for Electron, which runs scripts only while this variable is there, also an
// empty one, and otherwise opens the program beside it.
const isProgram = basename(process.execPath) === "Klangfach.exe" && isMainThread;
if (isProgram && process.env.ELECTRON_RUN_AS_NODE === undefined) {
  const program = join(dirname(process.execPath), "resources/app/main.js");
  if (process.argv.length === 1) {
    process.argv[1] = program;
    import(pathToFileURL(program).href);
  } else if (resolve(process.argv[1]) !== program) {
    console.error(`Electron opens the program and runs no ${process.argv[1]}`);
    process.exit(70);
  }
}
