import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createScreen } from "../../desktop/chromium/screen";
import type { Language } from "../../shared/languages";
import { createFakeWindow } from "../testing/fake-window";
import { attachWindowRecovery100, type WindowRecoveryOptions } from "./recovery";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function watch(options: Partial<WindowRecoveryOptions> = {}) {
  const window = createFakeWindow({ x: 10, y: 10, width: 800, height: 600 }, async () => {});
  const boxes: Electron.MessageBoxOptions[] = [];
  const answers: ((answer: { response: number }) => void)[] = [];
  const done: string[] = [];
  const recovery = attachWindowRecovery100({
    window: window as never,
    screen: createScreen(),
    dialog: {
      showMessageBox(_parent, box) {
        boxes.push(box);
        return new Promise((resolve) => answers.push(resolve));
      },
    },
    onRestart: () => done.push("restart"),
    onQuit: () => done.push("quit"),
    hideSecondary: () => done.push("hide"),
    ...options,
  });
  const answer = async (response: number) => {
    answers.shift()?.({ response });
    await vi.advanceTimersByTimeAsync(0);
  };
  const crash = () => window.webContents.emit("render-process-gone", {}, { reason: "crashed", exitCode: 1 });
  return { window, boxes, done, recovery, answer, crash };
}

test("a window that hangs comes forward and asks after 4 seconds", async () => {
  const { answer, boxes, done, recovery, window } = watch();
  window.emit("unresponsive");
  vi.advanceTimersByTime(3000);
  window.emit("responsive");
  vi.advanceTimersByTime(3000);
  expect([boxes, recovery.handleClose()]).toEqual([[], false]);

  window.setFullScreen(true);
  window.setBounds({ x: 5000 });
  window.minimize();
  window.emit("unresponsive");
  vi.advanceTimersByTime(4000);
  expect(window).toMatchObject({ visible: true, focused: true, minimized: false, fullScreen: false });
  expect(window.bounds).toEqual({ x: 560, y: 240, width: 800, height: 600 });
  expect(boxes[0]).toMatchObject({
    title: "Klangfach",
    message: "Klangfach reagiert nicht mehr.",
    detail: "Ungespeicherte Eingaben können beim Neustart verloren gehen.",
    buttons: ["Weiter warten", "Neu starten", "Beenden"],
    defaultId: 0,
    cancelId: 0,
  });
  await answer(0);
  // Whoever closes it is asked again, and the answer counts only while the trouble lasts.
  expect(recovery.handleClose()).toBe(true);
  window.emit("responsive");
  await answer(1);
  expect(done).toEqual(["hide", "hide"]);
  window.emit("unresponsive");
  recovery.activate();
  await answer(1);
  expect(done.at(-1)).toBe("restart");
  window.emit("unresponsive");
  vi.advanceTimersByTime(9000);
  expect(boxes).toHaveLength(3);
});

test("a crash asks at once, and once more when another question stood in its way", async () => {
  const { answer, boxes, crash, done, window } = watch({
    role: "spectrum",
    language: () => "el",
  });
  window.emit("unresponsive");
  vi.advanceTimersByTime(4000);
  crash();
  expect(boxes).toHaveLength(1);
  await answer(1);
  expect(done).toEqual([]);
  vi.advanceTimersByTime(4000);
  expect(boxes[1]).toMatchObject({
    message: "Η εμφάνιση διακόπηκε.",
    buttons: ["Άνοιγμα EQ ξανά", "Κλείσιμο EQ"],
    cancelId: 1,
  });
  expect(boxes[1]?.detail).toBeUndefined();
  await answer(0);
  expect(done).toEqual(["restart"]);
});

test("nothing is asked while the program ends, or for a window that has gone", () => {
  const ending = watch({ isClosing: () => true });
  ending.crash();
  const gone = watch({ language: () => "xx" as Language });
  gone.window.destroy();
  gone.crash();
  expect([...ending.boxes, ...gone.boxes]).toEqual([]);
});

test("a window at the display's edge stays there when the program is started again", () => {
  const { recovery, window } = watch();
  window.setBounds({ x: -7, y: 0 });
  recovery.activate();
  expect(window.bounds.x).toBe(-7);
});
