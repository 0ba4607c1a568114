/** A value to look at and to subscribe to. Screens select just the part that they show. */
import { useSyncExternalStore } from "react";

export interface Store<State> {
  get(): State;
  /** Takes over the given fields; listeners hear of it when one of them differs. */
  set(change: Partial<State>): void;
  subscribe(listener: () => void): () => void;
}

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set(change) {
      const names = Object.keys(change) as (keyof State)[];
      if (names.every((name) => Object.is(state[name], change[name]))) return;
      state = { ...state, ...change };
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** What the selector takes from the store. The screen is drawn again only when that is another value or object. */
export function useStore<State, Selected>(
  store: Pick<Store<State>, "get" | "subscribe">,
  select: (state: State) => Selected,
): Selected {
  return useSyncExternalStore(store.subscribe, () => select(store.get()));
}
