// Loaded by Node before everything else when it runs under Wine.
const { dirname, join } = require("node:path");
const { pathToFileURL } = require("node:url");
const { isMainThread } = require("node:worker_threads");

// Wine refuses a connection whose idle time was set before it stands, as `fetch` does it.
require("node:net").Socket.prototype.setKeepAlive = function setKeepAlive() {
  return this;
};

if (process.env.KLANGFACH_LINUX_SIDE) {
  // Wine would have the programs of all tests share one folder.
  process.env.TEMP = process.env.KLANGFACH_TEMP;
  // Node stands in for Electron, which without a script opens the program beside it.
  if (isMainThread && process.argv.length === 1) {
    process.argv[1] = join(dirname(process.execPath), "resources/app/main.js");
    import(pathToFileURL(process.argv[1]).href);
  }
}
