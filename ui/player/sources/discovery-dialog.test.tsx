import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { waitUntil } from "../../../shared/testing/wait";
import { failure, installMusicHost, type TestMusicHost, testSettings } from "../testing/music-host";
import { SourceDiscoveryDialog1980 } from "./discovery-dialog";

let host: TestMusicHost;
let root: Root;
const onChanged = vi.fn();

const settings = testSettings({
  discoveredHandled1980: false,
  detectedSources1980: [
    { id: "nas", kind: "smb", path: "//nas/music" },
    { id: "cloud", kind: "onedrive", path: "/OneDrive/Klangfach" },
  ],
});
const selects = () => [...document.querySelectorAll("select")];
const dialog = () => document.querySelector("[role=dialog]");
const press = (id: number) =>
  userEvent.click(document.querySelector(`[data-field-id1988="${id}"]`) as HTMLElement);

beforeEach(() => {
  host = installMusicHost({ linkSources1980: () => ({ settings: testSettings() }) });
  root = createRoot(document.body.appendChild(document.createElement("div")));
  flushSync(() =>
    root.render(<SourceDiscoveryDialog1980 lang="de" visible settings={settings} onChanged={onChanged} />),
  );
});
afterEach(() => {
  flushSync(() => root.unmount());
  host.remove();
  vi.resetAllMocks();
});

test("found sources are offered, and only one becomes the main source", async () => {
  const [nas, cloud] = selects();
  await userEvent.selectOptions(nas as HTMLElement, "primary");
  expect(cloud?.querySelector("option[value=primary]")).toHaveProperty("disabled", true);
  await userEvent.selectOptions(cloud as HTMLElement, "add");
  await press(3290);
  await waitUntil(() => !dialog());
  expect(host.asked).toMatchObject([
    {
      fields: {
        selections: [
          { id: "nas", mode: "primary" },
          { id: "cloud", mode: "add" },
        ],
      },
    },
  ]);
  expect(onChanged).toHaveBeenCalledOnce();
});

test("an offer that can't be declined for good lets the user go at the second request", async () => {
  host.answers.linkSources1980 = () => {
    throw failure("ENOSPC");
  };
  await userEvent.keyboard("{Escape}");
  await waitUntil(() => document.querySelector("[role=alert]"));
  expect(dialog()).not.toBeNull();
  await userEvent.keyboard("{Escape}");
  await waitUntil(() => !dialog());
  expect(host.asked).toHaveLength(1);
});
