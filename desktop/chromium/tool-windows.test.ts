/*
 * Plays a parent window and its dialogs with plain event emitters, over a browser that only
 * records the commands sent to it. Each opened window gets its number in the order of opening as
 * its id, which the expected commands then name.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import type { DesktopWindow } from "../desktop";
import type { Browser } from "./browser";
import type { DevToolsSession } from "./devtools";
import { createToolWindows } from "./tool-windows";

test("a window brings its open dialogs forward, and remembers none that was answered", async () => {
  const sent: unknown[] = [];
  const send = async (command: string, values?: unknown) => void sent.push([command, values]);
  const pages: EventEmitter[] = [];
  const browser = {
    session: { send },
    async openWindow() {
      const session = Object.assign(new EventEmitter(), { send });
      pages.push(session);
      return { id: `${pages.length}`, session };
    },
  };
  const { open } = createToolWindows({
    browser: async () => browser as unknown as Browser,
    centre: () => ({ x: 0, y: 0, width: 1, height: 1 }),
    toolsOf: async () => ({ send }) as unknown as DevToolsSession,
  });
  const events = new EventEmitter();
  const parent = events as unknown as DesktopWindow;
  const options = { title: "", html: "", width: 1, height: 1, parent };
  for (let answer = 1; answer <= 3; answer++) {
    const dialog = await open(options);
    pages.at(-1)?.emit("Runtime.bindingCalled", { payload: JSON.stringify({ answer }) });
    expect(await dialog.answer).toBe(answer);
  }
  // Three dialogs have come and gone, yet the parent has one listener of each kind: they are added
  // once for a parent, not for each dialog.
  expect([events.listenerCount("focus"), events.listenerCount("closed")]).toEqual([1, 1]);

  await open(options);
  // Drops the commands of opening, so that only the effect of the focus is left: window 4 alone,
  // as 1 to 3 were answered.
  sent.length = 0;
  events.emit("focus");
  expect(sent).toEqual([["Target.activateTarget", { targetId: "4" }]]);
  events.emit("closed");
  expect(sent).toContainEqual(["Target.closeTarget", { targetId: "4" }]);
});
