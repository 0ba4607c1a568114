/** How a program ends, in Electron's order: it is asked, its windows are, and then it clears up. */
import { EventEmitter } from "node:events";
import type { DesktopApp } from "../desktop";
import type { ChromiumWindow } from "./window";

export interface ProgramLifeOptions {
  windows: ReadonlySet<ChromiumWindow>;
  /** Runs after the program has cleared up, before its process ends. */
  end(): Promise<void>;
}

export interface ProgramLife extends Pick<DesktopApp, "exit" | "on" | "quit"> {
  emit(event: "second-instance"): void;
  noteClosedWindow(): void;
  /** Ends the program without asking its page; its services still end in order. */
  stop(): void;
}

export function createProgramLife({ windows, end }: ProgramLifeOptions): ProgramLife {
  const events = new EventEmitter();
  let isQuitting = false;

  function quit(): void {
    if (isQuitting) return;
    let isPrevented = false;
    events.emit("before-quit", {
      preventDefault() {
        isPrevented = true;
      },
    });
    if (isPrevented) return;
    isQuitting = true;
    for (const window of [...windows]) window.close();
    isQuitting = windows.size === 0;
    if (!isQuitting) return;
    events.emit("will-quit");
    void end().finally(() => process.exit(0));
  }

  return {
    on: events.on.bind(events) as DesktopApp["on"],
    emit: (event) => void events.emit(event),
    quit,
    // Chromium ends by itself when the pipes to it close.
    exit: (code) => process.exit(code),
    noteClosedWindow() {
      if (windows.size === 0 && !isQuitting) events.emit("window-all-closed");
    },
    stop() {
      for (const window of [...windows]) window.destroy();
      quit();
    },
  };
}
