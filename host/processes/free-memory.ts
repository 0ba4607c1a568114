/** Gives back the memory that long work has left. The engine does so itself, but only after a hundred seconds of rest. */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";

/** When more than 64 MB outside its heap come in use, the engine begins to look through the heap. */
const OUTSIDE_BYTES = 65 * 1024 * 1024;

/** To be called when the work has been over for a moment. Nothing waits longer than a few milliseconds. */
export function freeMemory(): void {
  // Looks only through new objects; the room that these had is given back, many megabytes after long work.
  engineCollector()({ type: "minor" });
  // The other objects are looked through in small steps. Nobody writes into this, so it takes no memory itself.
  try {
    new ArrayBuffer(OUTSIDE_BYTES);
  } catch {
    // A computer that has no room for it left is one whose engine has just looked through everything.
  }
}

function engineCollector(): (options: { type: "minor" }) => void {
  setFlagsFromString("--expose-gc");
  const collect = runInNewContext("gc");
  setFlagsFromString("--no-expose-gc");
  return collect;
}
