import { createPortal, flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PlayerWindowState110 } from "../../shared/bridge";
import { waitFor, waitUntil } from "../../shared/testing/wait";
import { Modal } from "../../ui/shell/base/dialog";
import { useStore } from "../../ui/shell/base/store";
import { WorkspaceViewControls110 } from "./view-controls";
import { type PlayerWorkspace110, usePlayerWorkspace110 } from "./workspace";
import "../../ui/shell/base/theme/theme.css";

const placed: PlayerWindowState110 = {
  mode: "dj",
  spectrum: true,
  preferred: { spectrum: true, library: true, queue: true },
  confirmed: ["main", "spectrum", "library", "queue"],
  allowed: ["spectrum", "library", "queue"],
  open: [],
  layoutKey: "one",
  positions: { main: "confirmed" },
};

let view: Root;
let workspace: PlayerWorkspace110;
const hide = vi.fn();

function Player({ shown }: { shown: boolean }) {
  workspace = usePlayerWorkspace110(shown);
  const queue = useStore(workspace.state, ({ targets }) => targets.queue);
  return (
    <>
      <WorkspaceViewControls110 workspace={workspace} lang="de" />
      {queue && createPortal(<Modal title="there" />, queue)}
    </>
  );
}
const show = (shown: boolean) => flushSync(() => view.render(<Player shown={shown} />));
const targets = () => Object.keys(workspace.state.get().targets);

beforeEach(() => {
  view = createRoot(document.body.appendChild(document.createElement("div")));
  document.documentElement.lang = "de";
});
afterEach(() => {
  flushSync(() => view.unmount());
  document.body.replaceChildren();
  delete window.KFNative;
  vi.restoreAllMocks();
});

function startHost(state: PlayerWindowState110): void {
  window.KFNative = { windowState110: () => state, hidePlayerWindows120: hide, openSpectrum1605: vi.fn() };
}

test("the windows that have their place come with the player, and show what the page shows", async () => {
  startHost(placed);
  const opened: Window[] = [];
  const open = window.open.bind(window);
  vi.spyOn(window, "open").mockImplementation((...args) => {
    const popUp = open(...args);
    if (popUp) opened.push(popUp);
    return popUp;
  });
  show(true);
  await waitFor(() => expect(targets().sort()).toEqual(["library", "queue"]));
  const queue = opened[1]?.document;
  expect(queue?.title).toBe("Warteschlange");
  await waitFor(() => expect(queue?.activeElement?.getAttribute("aria-label")).toBe("there"));

  document.documentElement.lang = "el";
  document.documentElement.dataset.theme = "white";
  await waitFor(() => expect(queue?.title).toBe("Ουρά"));
  const background = (page?: Document) => page && getComputedStyle(page.documentElement).backgroundColor;
  expect(background(queue)).toBe(background(document));

  // The user closes one, leaves the page, and is back at once.
  opened[1]?.close();
  await waitFor(() => expect(targets()).toEqual(["library"]));
  show(false);
  show(true);
  expect(hide).toHaveBeenCalledOnce();
  await waitFor(() => expect(targets().sort()).toEqual(["library", "queue"]));
  flushSync(() => view.unmount());
  expect(opened.map(({ closed }) => closed)).toEqual([true, true, true, true]);
  view = createRoot(document.body);
});

test("a window that is refused leaves the player as it is", async () => {
  startHost({ ...placed, allowed: ["queue"] });
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  show(true);
  workspace.open("library");
  workspace.open("queue");
  expect(open.mock.calls.map(([, name]) => name)).toEqual(["diz110-queue", "diz110-queue"]);
  expect(targets()).toEqual([]);
});

test("without a host the places are confirmed in the same order", async () => {
  vi.spyOn(window, "open").mockReturnValue({ closed: false, close: () => {} } as Window);
  show(true);
  const press = (name: string) =>
    flushSync(() =>
      [...document.querySelectorAll("button")].find((button) => button.textContent === name)?.click(),
    );
  await waitUntil(() => document.querySelector(".window-places"));
  press("EQ-Fenster");
  press("EQ-Fenster · Position bestätigen");
  expect(workspace.state.get().confirmed).toEqual([]);
  press("Player · Position bestätigen");
  press("EQ-Fenster");
  press("EQ-Fenster · Position bestätigen");
  expect(workspace.state.get()).toMatchObject({
    confirmed: ["main", "spectrum"],
    allowed: ["spectrum", "library"],
    spectrum: true,
  });
  workspace.select("r2");
  expect(workspace.state.get()).toMatchObject({ allowed: ["spectrum", "radio"], spectrum: false });
});
