/*
 * Checks by a faked clock how a program tells one repeated stop from a second request.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { createProgramLife } from "./program-life";

test("a Ctrl+C that comes twice counts once, and only a later one cuts the orderly end short", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const exit = vi.spyOn(process, "exit").mockImplementation(() => undefined as never);
  onTestFinished(() => {
    vi.useRealTimers();
    exit.mockRestore();
  });
  // This end never settles, so the exit that would follow it can't run, and only a later stop
  // reaches process.exit.
  const life = createProgramLife({ windows: new Set(), end: () => new Promise(() => {}) });
  const clearUp = vi.fn();
  life.app.on("will-quit", clearUp);

  life.stop();
  life.stop();
  expect(clearUp).toBeCalledTimes(1);
  expect(exit).not.toBeCalled();
  vi.advanceTimersByTime(2000);
  life.stop();
  expect(exit).toBeCalled();
});
