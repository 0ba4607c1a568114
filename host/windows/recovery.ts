/** Watches a window whose page may hang or crash, and lets the user decide what to do then. */
import type { DesktopDialog, DesktopScreen, DesktopWindow, Rectangle } from "../../desktop/desktop";
import type { Language } from "../../shared/languages";
import { centreIn } from "./displays";
import { recoveryTexts } from "./recovery-texts";

export interface WindowRecoveryOptions {
  window: DesktopWindow;
  /** The display window can be opened anew by itself; for the main window the program starts again. */
  role?: "main" | "spectrum";
  /** The window to bring forward, which then owns the question. */
  getParent?: () => DesktopWindow | undefined;
  screen?: Pick<DesktopScreen, "getAllDisplays">;
  dialog: Pick<DesktopDialog, "showMessageBox">;
  language?: () => Language;
  /** Nothing is asked any more. */
  isClosing?: () => boolean;
  onRestart?: () => void;
  onQuit?: () => void;
  /** Takes other windows out of the question's way. */
  hideSecondary?: () => void;
  /** How long a page may hang before the user is asked. */
  delay?: number;
}

export interface WindowRecovery {
  /** Brings the window forward, and its question with it while the window is in trouble. */
  activate(): void;
  /** Whether the recovery takes a close request over, because the page can't answer it. */
  handleClose(): boolean;
  close(): void;
  readonly state: "healthy" | "unresponsive" | "crashed" | "recovering";
}

type Answer = "wait" | "restart" | "quit";

export function attachWindowRecovery100(options: WindowRecoveryOptions): WindowRecovery {
  const { dialog, role = "main", screen, window } = options;
  const { getParent = () => window, isClosing = () => false, language = () => "de" as const } = options;
  const delay = options.delay ?? 4000;
  let state: WindowRecovery["state"] = "healthy";
  /** An answer counts only for the trouble that was asked about. */
  let generation = 0;
  let timer: NodeJS.Timeout | undefined;
  let isAsking = false;
  let hasEnded = false;

  function enter(next: typeof state): void {
    state = next;
    generation += 1;
    clearTimeout(timer);
  }

  function askLater(): void {
    clearTimeout(timer);
    timer = setTimeout(ask, delay).unref();
  }

  const ignores = () => hasEnded || isClosing() || state === "recovering";

  window.on("unresponsive", () => {
    if (ignores()) return;
    enter("unresponsive");
    askLater();
  });
  window.on("responsive", () => {
    if (!hasEnded) enter("healthy");
  });
  window.webContents.on("render-process-gone", (_event, { reason }) => {
    if (ignores() || reason === "clean-exit") return;
    enter("crashed");
    void ask();
  });
  window.on("closed", close);

  function close(): void {
    if (hasEnded) return;
    hasEnded = true;
    generation += 1;
    clearTimeout(timer);
  }

  async function ask(): Promise<void> {
    clearTimeout(timer);
    if (hasEnded || isClosing() || state === "healthy" || isAsking || window.isDestroyed()) return;
    isAsking = true;
    const asked = generation;
    const hasCrashed = state === "crashed";
    try {
      if (role === "main") options.hideSecondary?.();
      if (window.isFullScreen()) window.setFullScreen(false);
      const answer = await showQuestion(hasCrashed);
      if (hasEnded || isClosing() || generation !== asked) return;
      if (answer === "wait") return;
      enter("recovering");
      if (answer === "restart") options.onRestart?.();
      else options.onQuit?.();
    } catch {
      // The next notice, or a second start of the program, asks again.
    } finally {
      isAsking = false;
      if (state === "crashed" && generation !== asked && !hasEnded && !isClosing()) askLater();
    }
  }

  async function showQuestion(hasCrashed: boolean): Promise<Answer | undefined> {
    const parent = getParent();
    const owner = parent && !parent.isDestroyed() ? parent : window;
    bringToScreen(owner, screen);
    const texts = recoveryTexts(language());
    const isMain = role === "main";
    const answers: Answer[] = hasCrashed ? ["restart", "quit"] : ["wait", "restart", "quit"];
    const labels: Record<Answer, string> = {
      wait: texts.wait,
      restart: isMain ? texts.restart : texts.reopen,
      quit: isMain ? texts.quit : texts.close,
    };
    const { response } = await dialog.showMessageBox(owner, {
      type: "warning",
      title: "Klangfach",
      message: hasCrashed ? texts.crashed : texts.hangs,
      ...(isMain && { detail: texts.loss }),
      buttons: answers.map((answer) => labels[answer]),
      defaultId: 0,
      cancelId: hasCrashed ? 1 : 0,
      noLink: true,
    });
    return answers[response];
  }

  return {
    activate() {
      bringToScreen(window, screen);
      if (state !== "healthy") void ask();
    },
    handleClose() {
      if (state === "healthy") return false;
      void ask();
      return true;
    },
    close,
    get state() {
      return state;
    },
  };
}

/** Shows a window wherever it was left: minimised, behind others, or on a display that is gone. */
function bringToScreen(window: DesktopWindow, screen?: Pick<DesktopScreen, "getAllDisplays">): void {
  if (window.isDestroyed()) return;
  if (window.isMinimized()) window.restore();
  const areas = screen?.getAllDisplays().map(({ workArea }) => workArea) ?? [];
  const bounds = window.getBounds();
  const fillsDisplay = window.isMaximized() || window.isFullScreen();
  if (areas[0] && !fillsDisplay && !areas.some((area) => isReachable(bounds, area))) {
    window.setBounds(centreIn(areas[0], bounds));
  }
  window.show();
  window.focus();
}

/** A window of Windows has a frame that nobody sees, so one at the display's edge begins a little outside. */
const UNSEEN_FRAME = 16;

function isReachable({ width, x, y }: Rectangle, area: Rectangle): boolean {
  const isBeside = x >= area.x - UNSEEN_FRAME && x + Math.min(100, width) <= area.x + area.width;
  return isBeside && y >= area.y - UNSEEN_FRAME && y + 40 <= area.y + area.height;
}
