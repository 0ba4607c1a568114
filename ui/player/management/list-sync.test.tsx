import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ListSyncStatus } from "../../../shared/music";
import { waitUntil } from "../../../shared/testing/wait";
import { failure, installMusicHost, type TestMusicHost } from "../testing/music-host";
import { OneDriveListSync } from "./list-sync";

let host: TestMusicHost;
let root: Root;
let status: ListSyncStatus;
const onApplied = vi.fn();

const field = (id: number) =>
  document.querySelector<HTMLElement>(`[data-field-id1988="${id}"]`) as HTMLElement;
const panelText = () => field(3888).textContent ?? "";

beforeEach(() => {
  status = { enabled: false, folder: null, pending: 0, unresolved: 0, localOnlyPlaylists: 0, error: null };
  host = installMusicHost({
    oneDriveListSync({ operation }) {
      if (operation === "enable") status = { ...status, enabled: true, folder: "D:\\OneDrive\\Klangfach" };
      if (operation === "disable") status = { ...status, enabled: false };
      return status;
    },
  });
  root = createRoot(document.body.appendChild(document.createElement("div")));
});

afterEach(() => {
  flushSync(() => root.unmount());
  host.remove();
  vi.resetAllMocks();
});

function show(): void {
  flushSync(() => root.render(<OneDriveListSync lang="de" disabled={false} onApplied={onApplied} />));
}

test("a folder is chosen, synced and left again, and the page hears when lists may have come", async () => {
  show();
  expect(field(3888)).toHaveProperty("disabled", true);
  await userEvent.click(field(3892));
  await waitUntil(() => panelText().includes("D:\\OneDrive\\Klangfach"));
  status = { ...status, pending: 3, unresolved: 2, error: "list_conflict" };
  await userEvent.click(field(3890));
  await waitUntil(() => panelText().includes("Zum Speichern vorgemerkt (3)"));
  expect(panelText()).toContain("Titel fehlen im lokalen Katalog (2)");
  expect(panelText()).toMatch(/Der gemeinsame Stand passt nicht.* einen anderen Ordner auswählen/);
  expect(panelText()).not.toContain("abgeschlossen");
  status = { ...status, pending: 0, error: null };
  await userEvent.click(field(3890));
  await waitUntil(() => panelText().includes("abgeschlossen"));
  expect(onApplied).toHaveBeenCalledTimes(3);
  await userEvent.click(field(3891));
  await waitUntil(() => field(3892));
  expect(panelText()).toMatch(/OneDrive\\Klangfach.*beginnt der Abgleich neu/);
  expect(onApplied).toHaveBeenCalledTimes(3);
});

test("without an answer nothing can be pressed, and the panel says why", async () => {
  host.answers.oneDriveListSync = () => {
    throw failure("request_timeout");
  };
  show();
  await waitUntil(() => panelText().includes("gerade nicht verfügbar"));
  expect(field(3888)).toHaveProperty("disabled", true);
});
