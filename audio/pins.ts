/** Counts who still needs what a key stands for. */
interface Pins {
  has(key: string): boolean;
  /** Gives the function that takes the pin away, once however often it is called. */
  add(key: string): () => void;
}

export function createPins(): Pins {
  const counts = new Map<string, number>();
  return {
    has: (key) => counts.has(key),
    add(key) {
      counts.set(key, (counts.get(key) ?? 0) + 1);
      let pinned = true;
      return () => {
        if (!pinned) return;
        pinned = false;
        const others = (counts.get(key) ?? 1) - 1;
        if (others > 0) counts.set(key, others);
        else counts.delete(key);
      };
    },
  };
}
