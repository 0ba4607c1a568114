/**
 * Choices that somebody made and that nothing has taken over yet, perhaps those of an afternoon. Whatever would end them
 * asks first. Who shows choices says what they are called.
 */
import { useEffect } from "react";
import { createStore, type Store } from "../base/store";
import { useRoot } from "./context";

/** German. */
export interface ChoiceWords {
  /** Asks whether they may be dropped. */
  question: string;
  /** What closing the program would do to them. */
  atExit: string;
  /** What the button is called that drops them. */
  discard?: string;
}

/** For a page whose fields are stored by its button. */
export const UNSAVED_FIELDS: ChoiceWords = {
  question: "Du hast ungespeicherte Änderungen. Möchtest du die Bearbeitung fortsetzen?",
  atExit: "Du hast ungespeicherte Änderungen. Möchtest du die Bearbeitung fortsetzen?",
  discard: "Änderungen verwerfen",
};

export interface OpenChoices {
  readonly state: Store<OpenChoicesState>;
  /** At least one choice stands until the returned function is called. */
  hold(words: ChoiceWords): () => void;
  /** Takes a step that ends all choices: at once when there are none, else after a yes. A no calls the other one. */
  leave(step: () => void, stay?: () => void): void;
}

interface OpenChoicesState {
  /** The latest last. */
  held: readonly ChoiceWords[];
  asked: { words: ChoiceWords; onAnswer(isYes: boolean): void } | undefined;
}

export function createOpenChoices(): OpenChoices {
  const state = createStore<OpenChoicesState>({ held: [], asked: undefined });
  return {
    state,
    hold(words) {
      const held = { ...words };
      state.set({ held: [...state.get().held, held] });
      return () => state.set({ held: state.get().held.filter((other) => other !== held) });
    },
    leave(step, stay = () => {}) {
      const words = state.get().held.at(-1);
      if (!words) return step();
      const onAnswer = (isYes: boolean) => {
        state.set({ asked: undefined });
        if (isYes) step();
        else stay();
      };
      state.set({ asked: { words, onAnswer } });
    },
  };
}

/** For a screen that shows choices. */
export function useOpenChoices(words: ChoiceWords, hasChoices: boolean): void {
  const { openChoices } = useRoot();
  useEffect(() => (hasChoices ? openChoices.hold(words) : undefined), [openChoices, words, hasChoices]);
}
