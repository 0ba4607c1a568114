import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { normalizePreferences } from "../../records/settings/preferences";
import { medium } from "../../records/testing/media";
import type { CloudFolderStatus } from "../../shared/cloud-folder";
import { DISK_FULL } from "../../shared/errors";
import { CloudSyncError } from "../../ui/shell/base/cloud-requests";
import { DropChoicesPrompt } from "../../ui/shell/frame/exit-dialogs";
import { drawWithRoot } from "../../ui/shell/root/testing/draw-with-root";
import { startTestRoot, type TestRoot } from "../../ui/shell/root/testing/start-root";
import { CloudPanel } from "./cloud-panel";
import { type CloudSync, type PreviewConflict, SharedFileError, type SyncPreview } from "./contract";
import "../../ui/shell/base/theme/theme.css";
import { control } from "../../ui/shell/root/testing/control";

const none = { added: [], edited: [], deleted: [] };
const conflict = (field: string): PreviewConflict => ({
  key: `local|1#${field}`,
  id: "1",
  title: "Kreise",
  field,
  local: "hier",
  remote: "dort",
  deletion: false,
});
const preview = {
  kind: "sync",
  counts: { ...none, edited: [medium("1", { title: "Kreise" })] },
  conflicts: [conflict("title"), conflict("notes")],
  choices: {},
} as unknown as SyncPreview;

let program: TestRoot;
let clearPage: () => void;
afterEach(() => {
  clearPage();
  program.stop();
});

/** Opens the page over a connected folder. */
async function open(sync: Partial<CloudSync>) {
  program = await startTestRoot();
  const phases = ["local-applied", "confirmed"];
  Object.assign(program.store, { readSyncState: async () => ({ journal: { phase: phases.shift() } }) });
  let status: Partial<CloudFolderStatus> = { syncEnabled: true, backupEnabled: false, connected: true };
  const asked: object[] = [];
  window.KFNative = {
    cloudRequest(requestId, json) {
      const { op, ...fields } = JSON.parse(json);
      if (op === "configure") asked.push(fields);
      status = { folderName: "Klangfach", scope: "Klangfach-KF", ...status, ...fields };
      const detail = { requestId, success: true, result: status };
      queueMicrotask(() => window.dispatchEvent(new CustomEvent("kf-cloud-result", { detail })));
    },
  };
  const onApplied = vi.fn(async () => {});
  clearPage = drawWithRoot(
    program.root,
    <>
      <CloudPanel
        lang="de"
        prefs={normalizePreferences({})}
        sync={{ previewCloudSync: async () => preview, ...sync } as CloudSync}
        root={program.root}
        onApplied={onApplied}
        onBusyChange={() => {}}
      />
      <DropChoicesPrompt />
    </>,
  );
  await expect.poll(() => control(3834).disabled).toBe(false);
  return { asked, onApplied };
}

const question = () => document.querySelector("[role=alertdialog]")?.ariaLabel ?? undefined;
const message = () => control(3851)?.textContent;

test("nothing is applied before each conflict has a choice, and a choice that can't be is taken back", async () => {
  const applySyncPreview = vi.fn(async () => ({ items: [] }));
  const { onApplied } = await open({
    applySyncPreview,
    async buildSyncPreview(shown, choices) {
      if (choices["local|1#notes"] === "remote") throw new Error("Invalid album in sync snapshot");
      return { ...shown, choices };
    },
  });
  expect(control(3839).textContent).toContain("unterbrochen");
  await userEvent.click(control(3834));
  await userEvent.click(control(3847));
  expect(control(3848).disabled).toBe(true);
  await userEvent.click(control(3847, 1));
  await expect.poll(message).toBe("Vorgang fehlgeschlagen. Bitte Verbindung und Daten prüfen.");
  expect([control(3847).checked, control(3847, 1).checked, control(3848).disabled]).toEqual([
    true,
    false,
    true,
  ]);

  // The same questions aren't asked again, and nothing ends the choices unasked.
  await userEvent.click(control(3834));
  await expect.poll(() => control(3834).disabled).toBe(false);
  expect([control(3847).checked, control(3847, 1).checked]).toEqual([true, false]);
  for (const leave of [() => control(3849).click(), () => program.root.navigateTo("home")]) {
    leave();
    await expect.poll(question).toBe("Alle Entscheidungen für diesen Abgleich verwerfen?");
    await userEvent.click(control(3949));
    expect([question(), control(3847).checked, program.root.state.get().page]).toEqual([
      undefined,
      true,
      "player",
    ]);
  }

  await userEvent.click(control(3846, 1));
  await userEvent.click(control(3848));
  await expect.poll(message).toBe("Änderungen bestätigt und gespeichert");
  const choices = { "local|1#title": "remote", "local|1#notes": "local" };
  expect(applySyncPreview).toHaveBeenCalledWith(
    expect.objectContaining({ choices }),
    expect.anything(),
    undefined,
  );
  expect(onApplied).toHaveBeenCalledWith({ items: [] });
  expect(control(3839)).toBeUndefined();
});

test("says what went wrong in its own words, and sends a name only when there is a new one", async () => {
  const failures = [
    new CloudSyncError("Data changed", "stale"),
    new CloudSyncError("x", "enospc"),
    new Error(DISK_FULL),
    new SharedFileError("kf-sync-7.json", new Error("Sync checksum mismatch")),
    new CloudSyncError("x", "limit"),
  ];
  const { asked } = await open({
    previewCloudSync: async () => {
      throw failures.shift();
    },
  });
  await userEvent.click(control(3834));
  await expect.poll(message).toBe("Daten oder Ordner haben sich geändert. Bitte Vorschau neu laden.");
  for (const _ of ["the folder", "this computer"]) {
    await userEvent.click(control(3834));
    await expect
      .poll(message)
      .toBe(
        "Vorgang fehlgeschlagen. Bitte Verbindung und Daten prüfen.Der Datenträger ist voll. Schaffe Platz und versuche es noch einmal.",
      );
  }
  await userEvent.click(control(3834));
  await expect
    .poll(message)
    .toMatch(/^Vorgang fehlgeschlagen\. Bitte Verbindung und Daten prüfen\.Nicht lesbar: kf-sync-7\.json\./);
  await userEvent.click(control(3834));
  await expect.poll(message).toContain("Verschiebe die ältesten Dateien in einen anderen Ordner.");

  for (const name of [" ", " Klangfach-KF ", " Familie "]) {
    await userEvent.fill(control(3831), name);
    await userEvent.tab();
  }
  await expect.poll(() => control(3831).disabled).toBe(false);
  expect(asked).toEqual([{ scope: "Familie" }]);
});
