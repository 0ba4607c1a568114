import type { Desktop } from "../desktop";

/** Plain Chromium has no switch that keeps a display awake, so this only keeps account of who asked. */
export function createDisplaySleepBlocker(): Desktop["power"] {
  const running = new Set<number>();
  let last = 0;
  return {
    start() {
      last += 1;
      running.add(last);
      return last;
    },
    stop: (id) => running.delete(id),
    isStarted: (id) => running.has(id),
  };
}
