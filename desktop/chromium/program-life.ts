/** How a program ends, in Electron's order: it is asked, its windows are, and then it clears up. */
import { EventEmitter } from "node:events";
import type { DesktopApp } from "../desktop";
import { isPrevented } from "./preventable";
import type { ChromiumWindow } from "./window";

interface ProgramLifeOptions {
  windows: ReadonlySet<ChromiumWindow>;
  /** Runs after the program has cleared up, before its process ends. */
  end(): Promise<void>;
}

interface ProgramLife {
  /** Chromium replaces its helper processes by itself and tells of none that has gone. */
  app: Pick<DesktopApp, "exit" | "on" | "quit">;
  noteSecondStart(): void;
  noteClosedWindow(): void;
  /** Ends the program without asking its page; its services still end in order. */
  stop(): void;
}

/** One Ctrl+C comes several times: from the terminal, and from each program above this one that passes it on. */
const SAME_STOP_MS = 1000;

export function createProgramLife({ windows, end }: ProgramLifeOptions): ProgramLife {
  const events = new EventEmitter();
  let isQuitting = false;
  let stoppedAt = 0;

  function quit(): void {
    if (isQuitting) return;
    if (isPrevented(events, "before-quit")) return;
    isQuitting = true;
    for (const window of [...windows]) window.close();
    isQuitting = windows.size === 0;
    if (!isQuitting) return;
    events.emit("will-quit");
    void end().finally(() => process.exit(0));
  }

  return {
    app: {
      on: events.on.bind(events) as DesktopApp["on"],
      quit,
      // Chromium ends by itself when the pipes to it close.
      exit: (code) => process.exit(code),
    },
    noteSecondStart: () => void events.emit("second-instance"),
    noteClosedWindow() {
      if (windows.size === 0 && !isQuitting) events.emit("window-all-closed");
    },
    stop() {
      if (Date.now() - stoppedAt < SAME_STOP_MS) return;
      stoppedAt = Date.now();
      // Who asks again doesn't want to wait, not even for an error that nobody has read.
      if (isQuitting) process.exit();
      for (const window of [...windows]) window.destroy();
      quit();
    },
  };
}
