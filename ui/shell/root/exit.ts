/** The end of the program: nothing runs, nothing typed is lost unasked, and every part has finished its last write. */
import { isOccupied, type Root } from "./types";

declare global {
  interface WindowEventMap {
    /** Whoever must finish something before the program ends adds it to the list while the event is sent. */
    "kf-before-exit110": CustomEvent<Promise<unknown>[]>;
  }
}

export function createExit(root: Root) {
  let exiting = false;
  let deferred = false;
  let warned = false;

  function requestExit(): void {
    const state = root.state.get();
    if (exiting || state.exitDialog) return;
    deferred = isOccupied(state);
    if (deferred) {
      // An announcement may be all that runs.
      root.voice.stopVoiceOutput();
      root.state.set({ closing: true });
      return;
    }
    root.stopVoiceActivity();
    root.editor.takeSuggestions();
    const handle = root.editor.handle();
    if (handle?.hasUnsavedEntry()) {
      root.state.set({ closing: false });
      handle.requestClose();
    } else if (root.editor.changed() || root.openChoices.state.get().held.length > 0) {
      // This question takes the place of those that ask about the same.
      root.openChoices.state.get().asked?.onAnswer(false);
      root.editor.state.set({ unsavedDialog: false });
      // What was wrong before says nothing about this question.
      root.state.set({ closing: false, exitDialog: true, errorText: "" });
    } else {
      void exitNow();
    }
  }

  async function exitNow(): Promise<void> {
    if (exiting) return;
    exiting = true;
    root.state.set({ closing: true });
    const lastWrites: Promise<unknown>[] = [];
    window.dispatchEvent(new CustomEvent("kf-before-exit110", { detail: lastWrites }));
    const outcomes = await Promise.allSettled(lastWrites);
    if (!warned && outcomes.some(({ status }) => status === "rejected")) {
      // On a full disk this would fail for ever, so the next request passes.
      warned = true;
      exiting = false;
      root.state.set({ closing: false });
      root.showError("Die Wiedergabeliste konnte nicht gespeichert werden.");
      return;
    }
    root.voice.closeApplication();
  }

  async function backupAndExit(): Promise<void> {
    await root.runBusyOperation(async () => {
      try {
        await root.editor.storeOpenRecord();
      } catch (error) {
        // The editor shows what is wrong, which this dialog would hide.
        root.state.set({ exitDialog: false });
        throw error;
      }
      await root.writeAutomaticBackup();
      if (root.state.get().backupStatus?.dirty) return;
      root.state.set({ exitDialog: false });
      await exitNow();
    });
  }

  return {
    requestExit,
    exitNow,
    backupAndExit,
    /** To be asked whenever the state changed: a close request waits for what runs. */
    resumeExit() {
      if (deferred && !isOccupied(root.state.get())) requestExit();
    },
  };
}
