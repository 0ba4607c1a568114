import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { MusicSettingsRecord } from "../../../shared/music";
import { createMusicPage } from "../page/create-page";
import type { MusicPage } from "../page/state";
import { MusicPageContext } from "../screens/context";
import {
  failure,
  installMusicHost,
  type TestMusicHost,
  testSettings,
  testStatus,
} from "../testing/music-host";
import type { PlayerFacade1500 } from "../use-music-player";
import { MusicManagement } from "./management";

let host: TestMusicHost;
let page: MusicPage;
let root: Root;
let stored: MusicSettingsRecord;
const invalidatePreparedSources = vi.fn();

const status = () => testStatus({ settings: testSettings(stored) });
const field = (id: number) =>
  document.querySelector<HTMLElement>(`[data-field-id1988="${id}"]`) as HTMLElement;

beforeEach(async () => {
  stored = testSettings();
  host = installMusicHost({
    status,
    configure({ settings }) {
      stored = { ...stored, ...settings };
      return { settings: testSettings(stored) };
    },
    selectRoot({ role }) {
      stored = { ...stored, [`${role}Root`]: "/music" };
      return { settings: testSettings(stored) };
    },
  });
  page = createMusicPage({
    player: { invalidatePreparedSources } as unknown as PlayerFacade1500,
    language: () => "de",
    collection: () => [],
    isSeparate: () => false,
  });
  page.state.set({ mode: "management", visible: true, status: status() });
  root = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    root.render(
      <MusicPageContext value={page}>
        <MusicManagement />
      </MusicPageContext>,
    ),
  );
});

afterEach(() => {
  flushSync(() => root.unmount());
  host.remove();
  vi.resetAllMocks();
});

test("without a music folder the folders show by themselves, and one can be chosen", async () => {
  await userEvent.click(field(3529));
  await vi.waitUntil(() => document.querySelector(".folder-row .quiet")?.textContent === "/music");
  expect(host.asked).toMatchObject([{ action: "selectRoot", fields: { role: "primary" } }]);
});

test("what is typed for the scans outlasts every answer of the library until it is saved", async () => {
  await userEvent.fill(field(3533), "45");
  stored = { ...stored, autoScan: false };
  page.takeSettings(testSettings(stored));
  const { configure } = host.answers;
  host.answers.configure = () => {
    throw failure("io_timeout");
  };
  await userEvent.click(field(3536));
  await vi.waitUntil(() => page.state.get().errorNotice);
  expect(field(3533)).toHaveProperty("value", "45");

  host.answers.configure = configure;
  await userEvent.click(field(3536));
  await vi.waitUntil(() => page.state.get().successNotice);
  expect(stored).toMatchObject({ scanIntervalMinutes: 45, autoScan: false });
  expect(invalidatePreparedSources).toHaveBeenCalledOnce();
});
