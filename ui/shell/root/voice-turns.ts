/** The root's share in listening and speaking: a newer turn, or a stop, makes every older turn stale. */
import { errorMessage, isAborted } from "../../../shared/errors";
import type { Root } from "./types";

export function createVoiceTurns(
  root: Root,
): Pick<Root, "stopVoiceActivity" | "runVoiceTurn" | "dictateText"> {
  let turns = 0;

  async function runVoiceTurn(talk: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
    turns += 1;
    const turn = turns;
    root.state.set({ listening: true, errorText: "" });
    root.voice.stopVoiceOutput();
    try {
      await talk(() => turn === turns && !root.voice.pendingVoiceCancel());
    } catch (error) {
      if (turn === turns && !isAborted(error)) root.showError(errorMessage(error));
    }
    if (turn === turns) root.state.set({ listening: false, spokenQuestion: "" });
  }

  return {
    stopVoiceActivity() {
      turns += 1;
      root.voice.stopVoiceInput();
      root.voice.stopVoiceOutput();
      root.state.set({ listening: false, spokenQuestion: "" });
    },
    runVoiceTurn,
    async dictateText(take) {
      if (root.state.get().listening || !root.voice.isVoiceEnabled1010()) return;
      await runVoiceTurn(async (isCurrent) => {
        const text = (await root.voice.listenOnce(root.locale())).trim();
        if (isCurrent() && text !== "") take(text);
      });
    },
  };
}
