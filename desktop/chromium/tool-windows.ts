/** Opens the small windows of the layer itself. Their pages are none of the program's. */
import type { DesktopWindow, Rectangle } from "../desktop";
import type { Browser } from "./browser";
import type { DevToolsSession } from "./devtools";
import toolScript from "./pages/tool-script.js?raw" with { type: "text" };
import type { OpenTool, ToolWindow, ToolWindowOptions } from "./tool-window";

interface ToolWindowsOptions {
  browser(): Promise<Browser>;
  centre(size: { width: number; height: number }, parent?: DesktopWindow): Rectangle;
  /** The DevTools session of a window's page. */
  toolsOf(window: DesktopWindow): Promise<DevToolsSession>;
}

interface ToolWindows {
  open: OpenTool;
  /** Chromium closed this page. */
  noteEnd(targetId: string): void;
  /** Settles when every window without a parent has been read and closed. */
  allRead(): Promise<void>;
}

interface ToolAbove {
  activate(): void;
  close(): void;
}

/**
 * `number` is the page's own count of its questions; it goes back with the reply so that the page
 * can match the two.
 */
type ToolMessage = { answer: unknown } | { question: unknown; number: number };

export function createToolWindows({ browser, centre, toolsOf }: ToolWindowsOptions): ToolWindows {
  // Resolvers of the answers by target id. An entry stays until `noteEnd` removes it; a second
  // call does nothing, since a promise settles only once.
  const open = new Map<string, (answer?: unknown) => void>();
  const unread = new Set<Promise<unknown>>();
  /** What lies over each window that ever had something over it. */
  const above = new Map<DesktopWindow, Set<ToolAbove>>();

  function windowsAbove(parent: DesktopWindow): Set<ToolAbove> {
    const known = above.get(parent);
    if (known) return known;
    const tools = new Set<ToolAbove>();
    above.set(parent, tools);
    // Added together with the set, so once for a parent. The listener reads the set when focus
    // comes and thus meets only dialogs still without an answer.
    parent.on("focus", () => {
      for (const { activate } of tools) activate();
    });
    parent.once("closed", () => {
      above.delete(parent);
      for (const { close } of tools) close();
    });
    return tools;
  }

  async function openWindow(options: ToolWindowOptions): Promise<ToolWindow> {
    const { html, parent, ask = () => undefined } = options;
    const chromium = await browser();
    const { id, session: tools } = await chromium.openWindow(centre(options, parent));
    const answer = new Promise<unknown>((resolve) => open.set(id, resolve));
    const close = () => {
      chromium.session.send("Target.closeTarget", { targetId: id }).catch(() => {});
    };

    async function reply(question: unknown, number: number): Promise<void> {
      // `ask` runs inside `then`, so that an error thrown at once also becomes a reply and does
      // not leave the page waiting.
      const values = await Promise.resolve()
        .then(() => ask(question))
        .then(
          (value) => [number, value],
          (error) => [number, null, error instanceof Error ? error.message : String(error)],
        );
      // Question 3 answered with "a" becomes `toolReceive(...[3,"a"])`, a failed one
      // `toolReceive(...[3,null,"reason"])`. An undefined value arrives as null, as JSON arrays
      // have no other form for it.
      const expression = `toolReceive(...${JSON.stringify(values)})`;
      await tools.send("Runtime.evaluate", { expression }).catch(() => {});
    }

    tools.on("Runtime.bindingCalled", ({ payload }) => {
      const message = JSON.parse(payload) as ToolMessage;
      if ("question" in message) void reply(message.question, message.number);
      else {
        // The answer is given before the window closes: the undefined that `noteEnd` gives
        // afterwards then comes too late to replace it.
        open.get(id)?.(message.answer);
        close();
      }
    });
    const activate = () => {
      chromium.session.send("Target.activateTarget", { targetId: id }).catch(() => {});
    };
    // Not awaited, because it lasts until the dialog is answered, and the caller needs the window
    // before that.
    if (parent) cover(parent, answer, { activate, close });
    // Binding and script must be in place before the navigation below, or the page's own script
    // would run without them.
    await Promise.all([
      tools.send("Page.enable"),
      tools.send("Runtime.enable"),
      tools.send("Runtime.addBinding", { name: "toolTell" }),
      tools.send("Page.addScriptToEvaluateOnNewDocument", { source: toolScript }),
      tools.send("Runtime.runIfWaitingForDebugger"),
    ]);
    // Encoded, because a bare `#` in the page's styles or script would end the data and start a
    // fragment.
    await tools.send("Page.navigate", { url: `data:text/html;charset=utf-8,${encodeURIComponent(html)}` });
    return { answer, close };
  }

  /** Keeps input from the parent until the answer is there, and the window above it. */
  async function cover(parent: DesktopWindow, answer: Promise<unknown>, tool: ToolAbove) {
    const tools = windowsAbove(parent);
    tools.add(tool);
    // Failures are swallowed: if the parent's session is gone, `cover` must still go on to take
    // the tool out of the set.
    const setIgnored = (ignore: boolean) =>
      toolsOf(parent)
        .then((tools) => tools.send("Input.setIgnoreInputEvents", { ignore }))
        .catch(() => {});
    await setIgnored(true);
    await answer;
    tools.delete(tool);
    await setIgnored(false);
  }

  return {
    open(options) {
      const opening = openWindow(options);
      if (!options.parent) {
        // A window that failed to open counts as read, or `allRead` would reject; the caller still
        // gets the error through `opening`.
        const read = opening.then(({ answer }) => answer).catch(() => {});
        unread.add(read);
        read.then(() => unread.delete(read));
      }
      return opening;
    },
    noteEnd(targetId) {
      // Closed without an answer, the window gives undefined. Ids that are not in the map are
      // passed over.
      open.get(targetId)?.();
      open.delete(targetId);
    },
    async allRead() {
      await Promise.all(unread);
    },
  };
}
