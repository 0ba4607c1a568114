import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { PlayerWindowState110 } from "../../shared/bridge";
import type {} from "../../ui/shell/base/bridge";
import { defaultWorkspace110 } from "../windows/workspace-state";
import { RadioPanel1980 } from "./radio-panel";

test("the spectrum's window says what has to come first, and can be opened from then on", async () => {
  window.KFNative = { windowState110: () => defaultWorkspace110 } as typeof window.KFNative;
  const view = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() => view.render(<RadioPanel1980 lang="de" />));
  const open = page.getByRole("button", { name: "Zweiter Monitor" });
  await expect.element(open).toBeDisabled();
  const way = page.getByText("Öffnet sich nach: Player › Ansicht › Position bestätigen");
  await expect.element(way).toBeVisible();
  const detail: PlayerWindowState110 = { ...defaultWorkspace110, allowed: ["spectrum"] };
  window.dispatchEvent(new CustomEvent("kf-window-state110", { detail }));
  await expect.element(open).toBeEnabled();
  await expect.element(way).not.toBeInTheDocument();
  view.unmount();
  delete window.KFNative;
});
