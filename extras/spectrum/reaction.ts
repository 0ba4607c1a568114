/** How lively the bars move: one number from 0 to 100 for all windows of the program. */
import { readStored, writeStored } from "../../ui/shell/base/storage";
import { createStore } from "../../ui/shell/base/store";

const KEY = "kf-eq-reaction3100";
const USUAL = 50;

const store = createStore({ value: parseReaction(readStored(KEY)) });
window.addEventListener("storage", ({ key, newValue }) => {
  if (key === KEY) store.set({ value: parseReaction(newValue) });
});

export const eqReactionStore3100 = {
  get: (): number => store.get().value,
  subscribe: store.subscribe,
  save(reaction: unknown): void {
    const value = normalizeReaction(reaction);
    store.set({ value });
    writeStored(KEY, String(value));
  },
};

function normalizeReaction(value: unknown): number {
  if (typeof value !== "number" || !Number.isFinite(value)) return USUAL;
  return Math.round(Math.max(0, Math.min(100, value)));
}

/** An empty text is no number, although it would count as 0. */
function parseReaction(text: string | null): number {
  return normalizeReaction(text?.trim() ? Number(text) : undefined);
}

/** What the bars' times are multiplied by: 4 at 0, 1 at 50, a quarter at 100. */
export function reactionFactor3100(value: unknown): number {
  return 2 ** ((USUAL - normalizeReaction(value)) / 25);
}
