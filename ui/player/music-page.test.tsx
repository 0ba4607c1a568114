import { flushSync } from "react-dom";
import { createRoot, type Root as ReactRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { usePlayerWorkspace110 } from "../../extras/windows/workspace";
import { CURRENT_QUEUE_ID } from "../../shared/music";
import { waitUntil } from "../../shared/testing/wait";
import { RootContext } from "../shell/root/context";
import { startTestRoot, type TestRoot } from "../shell/root/testing/start-root";
import "../shell/base/theme/theme.css";
import { followMediaKeys } from "./media-keys";
import { MusicLibraryPage1500 } from "./music-page";
import { followCurrentTitle } from "./page/current-title";
import { startTestPage, type TestPage } from "./testing/test-page";

let shell: TestRoot;
let music: TestPage;
let view: ReactRoot;

function Music({ mode, visible }: { mode: "player" | "management"; visible: boolean }) {
  const workspace = usePlayerWorkspace110(visible && mode === "player");
  return <MusicLibraryPage1500 mode={mode} visible={visible} sourceHost={null} workspace={workspace} />;
}

function show(mode: "player" | "management", visible = true): void {
  flushSync(() =>
    view.render(
      <RootContext value={shell.root}>
        <Music mode={mode} visible={visible} />
      </RootContext>,
    ),
  );
}

beforeEach(async () => {
  shell = await startTestRoot();
  const queue = { id: CURRENT_QUEUE_ID, name: "Current queue", recordIds: ["t0", "t1"], albumMode: false };
  music = startTestPage({ playlists: [queue] as never });
  view = createRoot(document.body.appendChild(document.createElement("div")));
  show("player");
  await waitUntil(() => document.querySelector(".music-row"));
});

afterEach(() => {
  vi.restoreAllMocks();
  flushSync(() => view.unmount());
  document.body.replaceChildren();
  music.stop();
  shell.stop();
});

const field = (id: number) => document.querySelector(`[data-field-id1988="${id}"]`) as HTMLElement;
const dialog = () => document.querySelector("[role=dialog]")?.getAttribute("aria-label");

test("dialogs that only show something wait for their page to return; what was begun there ends", async () => {
  await userEvent.click(document.querySelector("[aria-label='Plattenwünsche']") as HTMLElement);
  for (const [mode, visible, shown] of [
    ["player", false, undefined],
    ["management", true, undefined],
    ["player", true, "Plattenwünsche"],
  ] as const) {
    show(mode, visible);
    await waitUntil(() => dialog() === shown);
  }
  await userEvent.click(field(3489));
  await userEvent.click(field(3554));
  expect(dialog()).toBe("Filter");
  show("player", false);
  show("player");
  await waitUntil(() => !dialog());
});

test("the queue becomes a list under the name that is typed right away", async () => {
  await waitUntil(() => field(3601).textContent === "1 folgender Titel");
  await userEvent.click(field(3601));
  await userEvent.click(field(3655));
  await userEvent.keyboard("Abend{Enter}");
  await waitUntil(() => music.library.playlists.length === 2);
  expect(music.library.playlists[1]).toMatchObject({ name: "Abend", recordIds: ["t0", "t1"] });
});

test("a finger's first tap on a row only brings out its buttons", async () => {
  const row = document.querySelector(".music-row") as HTMLElement;
  const exclude = row.querySelector('[data-field-id1988="3504"]') as HTMLElement;
  const tap = () => {
    exclude.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, pointerType: "touch" }));
    exclude.click();
  };
  const isExcluded = () => exclude.getAttribute("aria-pressed");
  flushSync(tap);
  expect(isExcluded()).toBe("false");
  await userEvent.hover(row);
  flushSync(tap);
  expect(isExcluded()).toBe("true");
});

test("the media keys reach the player", async () => {
  const listen = vi.spyOn(navigator.mediaSession, "setActionHandler");
  const end = followMediaKeys(music.player);
  const press = (key: MediaSessionAction) =>
    listen.mock.calls.find(([action]) => action === key)?.[1]?.({ action: key });
  music.player.setQueue(["t0", "t1"]);
  press("play");
  await waitUntil(() => music.player.getState().playing);
  press("nexttrack");
  await waitUntil(() => music.player.getState().recordId === "t1");
  // No list has shown the title, and still the system's display names it.
  const endNaming = followCurrentTitle(music.page, () => "data:image/png;base64,AAAA");
  await waitUntil(() => navigator.mediaSession.metadata?.title === "Titel 1");
  await waitUntil(() => navigator.mediaSession.metadata?.artwork.length === 1);
  endNaming();
  press("pause");
  expect(music.player.getState().playing).toBe(false);
  end();
  expect(listen).toHaveBeenLastCalledWith("nexttrack", null);
});
