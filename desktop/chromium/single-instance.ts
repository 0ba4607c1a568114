/**
 * One running program for each folder of user data. The lock is a socket in the system's abstract names: the
 * kernel gives a name to one process only and takes it back when that process ends, even by a crash.
 */
import { createHash, randomUUID } from "node:crypto";
import { linkSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { connect, createServer } from "node:net";
import { join } from "node:path";

/** True when this process is now the only one; otherwise the running one is told of the second start. */
export function requestSingleInstance(folder: string, onSecondStart: () => void): boolean {
  const place = createHash("sha256").update(realpathSync(folder)).update(keyOf(folder));
  const names = process.platform === "win32" ? "\\\\.\\pipe\\" : "\0";
  const name = `${names}klangfach-${place.digest("hex").slice(0, 32)}`;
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

/** The names are open to every user of the computer, so none but the owner of the folder may guess this one. */
function keyOf(folder: string): string {
  const file = join(folder, "instance-key");
  const draft = `${file}.${process.pid}`;
  try {
    return readFileSync(file, "utf8");
  } catch {
    // The first start of this folder.
  }
  try {
    writeFileSync(draft, randomUUID(), { mode: 0o600 });
    // Of two first starts only one may give the key.
    linkSync(draft, file);
  } catch {
    // The other one gave it, or this disk has neither links nor rights.
  } finally {
    rmSync(draft, { force: true });
  }
  try {
    return readFileSync(file, "utf8");
  } catch {
    return "";
  }
}
