/**
 * For the processes of the tests: on a busy Linux machine the system's C library sometimes forgets to wake a thread that has
 * a file to read, and whoever waits for that waits for ever. The next piece of work wakes it.
 */
const { stat } = require("node:fs");

setInterval(() => stat("/", () => {}), 1000).unref();
