import type { EventEmitter } from "node:events";

/** Tells the program's listeners what is about to happen, and whether one of them prevents it. */
export function isPrevented(
  events: EventEmitter,
  name: string,
  details: object = {},
  ...more: unknown[]
): boolean {
  let prevented = false;
  const preventDefault = () => {
    prevented = true;
  };
  events.emit(name, { ...details, preventDefault }, ...more);
  return prevented;
}
