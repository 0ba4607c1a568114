/** What the pages for two computers and for the phone do alike: one task at a time, and choices between two sides. */

import { choiceOf, type SyncChoices, type SyncConflict } from "../documents/sync-merge";
import { sameValue } from "../shared/json";
import { createStore, type Store } from "../ui/shell/base/store";

/** What a message tells of: something done, something that failed, or neither. */
export type Tone = "good" | "danger" | "plain";

export interface PanelState {
  busy: boolean;
  message: string;
  tone: Tone;
}

export interface PanelTasks {
  readonly state: Store<PanelState>;
  say(message: string, tone?: Tone): void;
  fail(error: unknown): void;
  /** Does nothing while another task runs. A failure becomes the message. */
  run(task: () => Promise<void>): Promise<void>;
  /** Whether a look in the background may happen now. */
  isIdle(): boolean;
  /** Nothing begins after the returned function was called. */
  open(): () => void;
}

interface PanelTaskOptions {
  /** Something is edited that a task could meet. */
  isBlocked(): boolean;
  onBusyChange(busy: boolean): void;
  failureText(error: unknown): string;
}

export function createPanelTasks({ isBlocked, onBusyChange, failureText }: PanelTaskOptions): PanelTasks {
  const state = createStore<PanelState>({ busy: false, message: "", tone: "plain" });
  let isShown = false;
  const isIdle = () => isShown && !state.get().busy && !isBlocked();
  const fail = (error: unknown) => state.set({ message: failureText(error), tone: "danger" });
  return {
    state,
    say: (message, tone = "good") => state.set({ message, tone }),
    fail,
    isIdle,
    async run(task) {
      if (!isIdle()) return;
      state.set({ busy: true, message: "", tone: "plain" });
      onBusyChange(true);
      try {
        await task();
      } catch (error) {
        fail(error);
      } finally {
        state.set({ busy: false });
        if (isShown) onBusyChange(false);
      }
    },
    open() {
      isShown = true;
      return () => {
        isShown = false;
        if (state.get().busy) onBusyChange(false);
      };
    },
  };
}

interface Decided {
  conflicts: readonly SyncConflict[];
  choices: SyncChoices;
}

/** The choices of an earlier preview whose questions are still the same. */
export function choicesThatHold(before: Decided, conflicts: readonly SyncConflict[]): SyncChoices {
  const sides = new Map(before.conflicts.map(({ key, local, remote }) => [key, [local, remote]]));
  const held = conflicts.flatMap(({ key, local, remote }) => {
    const choice = choiceOf(before.choices, key);
    return choice && sameValue(sides.get(key), [local, remote]) ? [[key, choice] as const] : [];
  });
  return Object.fromEntries(held);
}

interface Choosing<Preview> {
  state: Store<{ preview: Preview | undefined }>;
  /** The same preview with these choices, which may raise other conflicts. */
  rebuild(preview: Preview, choices: SyncChoices): Promise<Preview>;
  fail(error: unknown): void;
}

/** The choice shows at once; what follows from it may take a moment. One that can't be is taken back. */
export async function chooseSide<Preview extends { choices: SyncChoices }>(
  { state, rebuild, fail }: Choosing<Preview>,
  key: string,
  side: "local" | "remote",
): Promise<void> {
  const shown = state.get().preview;
  if (!shown) return;
  const chosen = { ...shown, choices: { ...shown.choices, [key]: side } };
  state.set({ preview: chosen });
  // Whoever has chosen again or gone on meanwhile sees that.
  const replace = (preview: Preview) => {
    if (state.get().preview === chosen) state.set({ preview });
  };
  try {
    replace(await rebuild(shown, chosen.choices));
  } catch (error) {
    replace(shown);
    fail(error);
  }
}
