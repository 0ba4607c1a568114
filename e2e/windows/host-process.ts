/** The program as a Windows program under Wine. Its browser is one of this system. */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { existsSync, openSync, readFileSync } from "node:fs";
import { type AddressInfo, createServer, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { chromiumPath } from "../../desktop/chromium/chromium-path.mjs";
import { type ChromiumOptions, runChromium } from "../../desktop/chromium/chromium-process";
import type { LinuxSideRequest } from "../../desktop/testing/linux-side";
import { EXECUTABLE } from "../../install/setup/program-files";
import { startWine, toLinuxPath, toWindowsPath, windowsNode } from "../../tools/windows/wine";
import { type HostProcess, testEnvironment } from "../host-process";

interface WindowsHost {
  /** Takes over the connection on which the program reports. */
  join(test: Socket): void;
  browsers: JoinedBrowser[];
}
/** By the names under which they report. */
const hosts = new Map<string, WindowsHost>();

const server = createServer(async (socket) => {
  socket.on("error", () => {});
  const request = await readRequest(socket);
  const host = hosts.get(request.program);
  if (request.wants === "test") host?.join(socket);
  else host?.browsers.push(joinChromium(socket, request.options));
});
await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
server.unref();
const { port } = server.address() as AddressInfo;

/** What a program needs that reports under this name. */
function hostEnvironment(home: string, name: string): NodeJS.ProcessEnv {
  const { HOME = "", ...environment } = testEnvironment(toWindowsPath(home));
  return {
    ...environment,
    // Wine hands the home of this system on only under this name.
    WINEHOME: HOME,
    KLANGFACH_TEMP: toWindowsPath(tmpdir()),
    KLANGFACH_LINUX_SIDE: `${port} ${name}`,
  };
}

/** Starts another program that will open ours, which answers from then on. */
export function startOpener(words: readonly string[], home: string): { opened(): HostProcess } {
  const name = randomUUID();
  const joined = meetProgram(name);
  startWine(words, { env: hostEnvironment(home, name) });
  return { opened: () => openedHost(name, joined) };
}

export function startWindowsHost(program: string, home: string): HostProcess {
  const name = randomUUID();
  const errorFile = join(home, "errors.txt");
  // An installed program is a Windows program by itself.
  const installed = join(home, EXECUTABLE);
  const child = startWine([existsSync(installed) ? installed : windowsNode, toWindowsPath(program)], {
    env: hostEnvironment(home, name),
    stdio: ["ignore", openSync(join(home, "output.txt"), "w"), openSync(errorFile, "w")],
  });
  const joined = meetProgram(name);
  return followedHost(name, joined, {
    ended: once(child, "close").then(([code]) => code),
    stop: () => void child.kill(child.killed ? "SIGKILL" : "SIGTERM"),
    errors: () => readFileSync(errorFile, "utf8"),
  });
}

interface JoinedProgram extends Pick<HostProcess, "hear" | "send"> {
  readonly browsers: readonly JoinedBrowser[];
  /** Wine sometimes keeps the connections of a program that has ended. */
  leave(): Promise<unknown>;
}

/** Meets the next program that reports under this name. */
function meetProgram(name: string): JoinedProgram {
  const browsers: JoinedBrowser[] = [];
  const joined = new Promise<Socket>((join) => hosts.set(name, { browsers, join }));
  return {
    browsers,
    hear: (listener) =>
      void joined.then((test) => {
        createInterface({ input: test }).on("line", (line) => listener(JSON.parse(line)));
      }),
    send: (command) => void joined.then((test) => test.write(`${JSON.stringify(command, toWindowsPaths)}\n`)),
    leave() {
      for (const { leave } of browsers) leave();
      return Promise.allSettled(browsers.map(({ ended }) => ended));
    },
  };
}

/** A program that an installer opened. Only its browsers tell of its end. */
function openedHost(name: string, joined: JoinedProgram): HostProcess {
  let stop = () => {};
  const ended = new Promise<null>((resolve) => {
    stop = () => resolve(null);
    joined.hear(({ type }) => {
      if (type === "ready") Promise.allSettled(joined.browsers.map(({ ended }) => ended)).then(stop);
    });
  });
  return followedHost(name, joined, { ended, stop, errors: () => "" });
}

function followedHost(
  name: string,
  { hear, leave, send }: JoinedProgram,
  { ended, errors, stop }: Pick<HostProcess, "ended" | "errors" | "stop">,
): HostProcess {
  let next: JoinedProgram | undefined;
  return {
    ended: ended.then(async (code) => {
      // An installer that it left behind hands the name on.
      next = meetProgram(name);
      await leave();
      return code;
    }),
    hear,
    send,
    stop,
    successor: () => openedHost(name, next ?? meetProgram(name)),
    errors,
  };
}

/** Tests choose files by the names that they have on this system. */
function toWindowsPaths(_name: string, value: unknown): unknown {
  return typeof value === "string" && value.startsWith("/") ? toWindowsPath(value) : value;
}

/** The first line; the rest stays for whoever reads on. */
function readRequest(socket: Socket): Promise<LinuxSideRequest> {
  return new Promise((resolve) => {
    let head = Buffer.alloc(0);
    const read = (data: Buffer) => {
      head = Buffer.concat([head, data]);
      const end = head.indexOf("\n");
      if (end < 0) return;
      socket.off("data", read).pause();
      socket.unshift(head.subarray(end + 1));
      resolve(JSON.parse(head.subarray(0, end).toString()));
    };
    socket.on("data", read);
  });
}

interface JoinedBrowser {
  ended: Promise<unknown>;
  /** Lets a browser end by itself that no program speaks to any more. */
  leave(): void;
}

function joinChromium(socket: Socket, { folder, storageFolder, ...options }: ChromiumOptions): JoinedBrowser {
  const chromium = runChromium({
    ...options,
    executable: chromiumPath() ?? "",
    folder: toLinuxPath(folder),
    storageFolder: storageFolder && toLinuxPath(storageFolder),
  });
  socket.pipe(chromium.commands.on("error", () => {}));
  // The pipe ends before the browser does, which still writes its files.
  chromium.answers.on("error", () => {}).pipe(socket, { end: false });
  const leave = () => {
    // Unheard it would wait with its end.
    chromium.answers.unpipe(socket).resume();
    chromium.commands.end();
  };
  socket.on("close", leave);
  return { ended: chromium.ended.finally(() => socket.destroy()), leave };
}
