/** The root's share in dictation: a newer turn, or a stop, makes every older turn stale. */
import { errorMessage } from "../../../shared/errors";
import type { Root } from "./types";

export function createVoiceTurns(root: Root): Pick<Root, "stopVoiceActivity" | "dictateText"> {
  let turns = 0;

  return {
    stopVoiceActivity() {
      turns += 1;
      root.voice.stopVoiceInput();
      root.voice.stopVoiceOutput();
      root.state.set({ listening: false });
    },
    async dictateText(take) {
      if (root.state.get().listening || !root.voice.isVoiceEnabled1010()) return;
      turns += 1;
      const turn = turns;
      root.state.set({ listening: true, errorText: "" });
      root.voice.stopVoiceOutput();
      try {
        const text = (await root.voice.listenOnce(root.locale())).trim();
        if (turn === turns && text !== "") take(text);
      } catch (error) {
        const message = errorMessage(error);
        if (turn === turns && message !== "aborted") root.showError(message);
      }
      if (turn === turns) root.state.set({ listening: false });
    },
  };
}
