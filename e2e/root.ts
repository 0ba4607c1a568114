/** The interface's state, for tests that go where only a long way of clicks leads. */
import type { JSHandle, Page } from "playwright-core";
import type { Root } from "../ui/shell/root/types";

interface Fiber {
  child?: Fiber;
  memoizedProps?: { value?: unknown };
}

/** The one that the screens of the main window share, as React holds it for them. */
export function rootOf(page: Page): Promise<JSHandle<Root>> {
  return page.evaluateHandle(() => {
    const container = document.querySelector("#root") ?? document.body;
    const [, start] = Object.entries(container).find(([key]) => key.startsWith("__reactContainer$")) ?? [];
    let fiber: Fiber | undefined = start?.stateNode.current;
    while (fiber) {
      const { value } = fiber.memoizedProps ?? {};
      if (typeof value === "object" && value && "navigateTo" in value) return value as Root;
      fiber = fiber.child;
    }
    throw new Error("The page shows no interface yet.");
  });
}
