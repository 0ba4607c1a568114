import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { RootContext } from "../../shell/root/context";
import type { Root as ShellRoot } from "../../shell/root/types";
import { startTestPage } from "../testing/test-page";
import { CatalogueStatus } from "./catalogue-status";
import { MusicPageContext } from "./context";

test("a start that never ends can be reported, although nothing failed", async () => {
  const music = startTestPage();
  music.page.state.set({ status: undefined });
  const exportTextFile = vi.fn(async () => undefined);
  const view = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    view.render(
      <RootContext value={{ exportTextFile } as unknown as ShellRoot}>
        <MusicPageContext value={music.page}>
          <CatalogueStatus />
        </MusicPageContext>
      </RootContext>,
    ),
  );
  await userEvent.click(document.querySelector('[data-field-id1988="3518"]') as HTMLElement);
  expect(exportTextFile).toHaveBeenCalledWith(
    "DIZ-Startdiagnose.json",
    expect.stringContaining('"status": null'),
    "application/json",
  );
  flushSync(() => view.unmount());
  music.stop();
});
