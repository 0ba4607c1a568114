/**
 * One running program for each folder of user data. The lock is a socket in the system's abstract names: the
 * kernel gives a name to one process only and takes it back when that process ends, even by a crash.
 */
import { createHash } from "node:crypto";
import { realpathSync } from "node:fs";
import { connect, createServer } from "node:net";

/** True when this process is now the only one; otherwise the running one is told of the second start. */
export function requestSingleInstance(folder: string, onSecondStart: () => void): boolean {
  const name = `\0klangfach-${createHash("sha256").update(realpathSync(folder)).digest("hex").slice(0, 32)}`;
  const server = createServer((connection) => {
    connection.on("error", () => {});
    connection.destroy();
    onSecondStart();
  });
  server.on("error", () => {});
  server.listen(name);
  // The name is taken or refused within the call, and so is the connection below: the caller may end at once.
  if (server.listening) {
    server.unref();
    return true;
  }
  connect(name)
    .on("error", () => {})
    .unref();
  return false;
}
