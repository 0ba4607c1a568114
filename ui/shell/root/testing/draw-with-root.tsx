import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { RootContext } from "../context";
import type { Root } from "../types";

/** Draws parts of the root screen into the test's page. The answer clears the page again. */
export function drawWithRoot(root: Root, content: ReactNode): () => void {
  const view = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() => view.render(<RootContext value={root}>{content}</RootContext>));
  return () => {
    flushSync(() => view.unmount());
    document.body.replaceChildren();
  };
}
