/** How the program ends: the page is asked first, and the music library finishes its last write. */
import { BEING_UPDATED } from "../install/update-guard";
import { errorCode, errorMessage } from "../shared/errors";
import { failureInWords } from "../shared/program-failures";
import type { Host } from "./services";
import { tr } from "./texts";
import { bringForward } from "./window";

/** Time for an orderly end after the user gave a hanging program up. */
const FORCED_EXIT_MS = 10_000;
/** Enough to read a sentence. */
const BRIEF_BOX_MS = 8000;

export interface Quit {
  /** Turns a wish to close the main window into a question to the page. */
  requestClose(): void;
  /** The page's answer that the program may end. */
  closeApp(): void;
  /** Ends the program without asking the page. */
  quitNow(): void;
  /** Windows may end the program soon: nothing waits for its later write any more. */
  saveEarly(): void;
  /** Windows shuts down. It ends a program at once that still waits for something. */
  endWithSession(): void;
  /** Ends a program that no longer answers, and starts it again on request. */
  abandon(options: { restart: boolean }): void;
  /** Says why the program could not start, and ends it. */
  fail(error: unknown): Promise<void>;
}

export function createQuit({ desktop, state, services, emit }: Host): Quit {
  const { app } = desktop;
  let isSessionOver = false;

  function quitNow(): void {
    state.allowQuit = true;
    app.quit();
  }

  function stopVoices(): void {
    services.speech?.stopVoice("listen");
    services.speech?.stopVoice("speak");
  }

  function requestClose(): void {
    if (state.allowQuit || state.musicClosing1500) return;
    if (state.mainRecovery100?.handleClose()) return;
    if (!state.languageChosen3000) {
      quitNow();
      return;
    }
    if (state.mainWindow) bringForward(state.mainWindow);
    emit("kf-window-close", {});
  }

  function reportMusic(error: unknown): void {
    console.error("DIZ music shutdown:", errorCode(error) ?? (error instanceof Error ? error.name : error));
  }

  async function closeMusic(close: () => Promise<void>): Promise<void> {
    state.musicClosing1500 = true;
    await close().catch(reportMusic);
    state.musicClosed1500 = true;
    quitNow();
  }

  app.on("before-quit", (event) => {
    const { music } = services;
    if (!state.allowQuit && state.mainWindow) {
      event.preventDefault();
      requestClose();
    } else if (music && !state.musicClosed1500 && !isSessionOver) {
      event.preventDefault();
      if (!state.musicClosing1500) void closeMusic(() => music.close());
    }
  });

  app.on("window-all-closed", () => {
    if (state.allowQuit) app.quit();
  });

  app.on("will-quit", () => {
    services.screenAwake?.stop();
    stopVoices();
    services.cloud?.close();
    services.discogs?.close();
    services.lan?.close();
    services.music?.close().catch(() => {});
  });

  return {
    requestClose,
    quitNow,

    closeApp() {
      if (state.allowQuit || state.musicClosing1500) return;
      state.allowQuit = true;
      stopVoices();
      services.printing?.drop();
      app.quit();
    },

    saveEarly() {
      services.music?.save().catch(reportMusic);
    },

    endWithSession() {
      isSessionOver = true;
      quitNow();
    },

    abandon({ restart }) {
      state.allowQuit = true;
      if (restart) app.relaunch();
      setTimeout(() => app.exit(0), FORCED_EXIT_MS).unref();
      app.quit();
    },

    async fail(error) {
      // The window may be closed while its page still loads: that is an end, not a failure.
      if (state.allowQuit || state.musicClosing1500) return;
      const { uiLanguage } = state;
      const reason = errorMessage(error) || String(error);
      const message = failureInWords(uiLanguage, tr(reason, uiLanguage));
      const title = tr("Klangfach konnte nicht starten", uiLanguage);
      if (reason === BEING_UPDATED) {
        // The installer waits until this program has ended as well.
        const isRead = new AbortController();
        setTimeout(() => isRead.abort(), BRIEF_BOX_MS);
        const box = { type: "info", title, message, signal: isRead.signal } as const;
        await desktop.dialog.showMessageBox(undefined, box);
      } else desktop.dialog.showErrorBox(title, message);
      quitNow();
    },
  };
}
