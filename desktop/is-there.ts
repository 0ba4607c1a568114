import { stat } from "node:fs/promises";
import { waitWithin } from "../shared/async";

/** Somebody waits for a dialog meanwhile, and a network drive that went away may take half a minute to say so. */
const LONGEST_LOOK_MS = 1000;

export function isThere(path: string, look: (path: string) => Promise<unknown> = stat): Promise<boolean> {
  const timeout = { milliseconds: LONGEST_LOOK_MS, error: () => new Error("No answer") };
  return waitWithin(() => look(path), { timeout }).then(
    () => true,
    () => false,
  );
}
