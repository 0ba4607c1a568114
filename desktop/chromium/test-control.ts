/**
 * How a test plays the person in front of the program, over the channel of the process that it forked. Without
 * `KLANGFACH_TEST=1` none of this exists.
 */
import type { Rectangle } from "../desktop";
import type { ShownDialog } from "./dialogs/dialogs";
import type { DisplayDescription } from "./screen";

export type { ShownDialog };

/** What a dialog gives: the button's number, or the chosen file or files. */
export type DialogAnswer =
  { response: number } | { canceled: boolean; filePaths: string[] } | { canceled: boolean; filePath: string };

/** What Windows tells a window before it shuts down, and when nothing can stop it any more. */
type SessionNotice = "query-session-end" | "session-end";

export type TestCommand =
  | { type: SessionNotice }
  /** Answers the next dialog that has no answer yet. */
  | { type: "dialog"; answer: DialogAnswer }
  /** What the person does with the main window. */
  | { type: "close-window" }
  | { type: "minimize" }
  /** The window is counted in the order of opening; 0 is the main one. */
  | { type: "move"; window: number; bounds: Partial<Rectangle> }
  | { type: "displays"; displays: DisplayDescription[] };

export type TestReport =
  /** Playwright can attach here. */
  { type: "ready"; endpoint: string } | ({ type: "shown" } & ShownDialog);

interface TestControl {
  /** Reports a dialog and gives the test's answer to it. */
  scripted(dialog: ShownDialog): Promise<unknown>;
  ready(endpoint: string): void;
}

type Actions = {
  [Type in Exclude<TestCommand["type"], "dialog" | SessionNotice>]: (
    command: Extract<TestCommand, { type: Type }>,
  ) => void;
};

export function createTestControl(actions: Actions): TestControl | undefined {
  if (process.env.KLANGFACH_TEST !== "1" || !process.send) return undefined;
  const report = (message: TestReport) => void process.send?.(message);
  const answers: DialogAnswer[] = [];
  const waiting: ((answer: DialogAnswer) => void)[] = [];

  process.on("message", (command: TestCommand) => {
    if (command.type === "dialog") {
      const next = waiting.shift();
      if (next) next(command.answer);
      else answers.push(command.answer);
    } else if (command.type in actions) {
      (actions[command.type as keyof Actions] as (command: TestCommand) => void)(command);
    }
  });
  // A test that broke off leaves no program behind.
  process.on("disconnect", () => process.exit());

  return {
    async scripted(dialog) {
      report({ type: "shown", ...dialog });
      // An error box is only read.
      if (dialog.kind === "error") return undefined;
      return answers.shift() ?? new Promise<DialogAnswer>((resolve) => waiting.push(resolve));
    },
    ready: (endpoint) => report({ type: "ready", endpoint }),
  };
}
