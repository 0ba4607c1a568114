import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { RootContext } from "../../shell/root/context";
import type { Root as ShellRoot } from "../../shell/root/types";
import { MusicPageContext } from "../screens/context";
import { testStatus } from "../testing/music-host";
import { startTestPage, type TestPage } from "../testing/test-page";
import { CatalogueStatus, MusicSetup } from "./catalogue-status";

let music: TestPage;
let view: Root;
const exportTextFile = vi.fn(async () => undefined);

beforeEach(() => {
  music = startTestPage();
  view = createRoot(document.body.appendChild(document.createElement("div")));
});

afterEach(() => {
  flushSync(() => view.unmount());
  document.body.replaceChildren();
  music.stop();
});

function show(screen: ReactNode): void {
  flushSync(() =>
    view.render(
      <RootContext value={{ exportTextFile } as unknown as ShellRoot}>
        <MusicPageContext value={music.page}>{screen}</MusicPageContext>
      </RootContext>,
    ),
  );
}

test("a start that never ends can be reported, although nothing failed", async () => {
  music.page.state.set({ status: undefined });
  show(<CatalogueStatus />);
  await userEvent.click(document.querySelector('[data-field-id1988="3518"]') as HTMLElement);
  expect(exportTextFile).toHaveBeenCalledWith(
    "DIZ-Startdiagnose.json",
    expect.stringContaining('"status": null'),
    "application/json",
  );
});

test("whoever has music isn't asked to set it up when its source is switched off", () => {
  const heading = () => document.querySelector("h2")?.textContent;
  show(<MusicSetup />);
  expect(heading()).toBe("Deine Musik einrichten");
  const status = testStatus();
  flushSync(() =>
    music.page.state.set({ status: { ...status, stats: { ...status.stats, totalRecords: 372 } } }),
  );
  expect(heading()).toBe("Deine Musik ist gerade nicht erreichbar");
});
