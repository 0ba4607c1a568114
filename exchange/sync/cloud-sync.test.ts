import { afterEach, expect, test, vi } from "vitest";
import { sha256Hex } from "../../documents/sync-file";
import type { MediaRecord } from "../../records/record";
import { normalizePreferences } from "../../records/settings/preferences";
import { medium } from "../../records/testing/media";
import type { CloudFileEntry, CloudFolderStatus, CloudPurpose } from "../../shared/cloud-folder";
import { CloudSyncError } from "../../ui/shell/base/cloud-requests";
import { settled } from "../../ui/shell/base/storage";
import { createPageStore } from "../../ui/shell/store/page-store";
import { createStateDatabase } from "../../ui/shell/store/state-database";
import { createCloudFolder } from "./cloud-folder";
import { createCloudSync } from "./cloud-sync";
import type { SyncPreview } from "./contract";
import { createMergeClient } from "./merge-client";

const preferences = normalizePreferences({ lang: "en" });
const PATIENCE = { timeout: 30_000 };
const used: string[] = [];
afterEach(async () => {
  vi.useRealTimers();
  for (const name of used.splice(0)) await settled(indexedDB.deleteDatabase(name));
});

/** A program with a folder of its own, whose files a test carries to others. */
async function startComputer(name: string, ...items: MediaRecord[]) {
  used.push(name);
  const files = new Map<string, string>();
  const calls: string[] = [];
  const status: CloudFolderStatus = {
    syncEnabled: true,
    backupEnabled: true,
    connected: true,
    mode: "folder",
    folderName: "Daten",
    binding: name,
    scope: "",
    deviceId: `computer-${name}`,
  };
  /** Comes between a written file and its answer. */
  let afterWrite = () => {};

  async function list(purpose: CloudPurpose) {
    const names = [...files.keys()].filter((file) => file.startsWith(`kf-${purpose}-`)).sort();
    const entries: CloudFileEntry[] = [];
    for (const file of names) {
      const content = files.get(file) ?? "";
      entries.push({ name: file, bytes: content.length, sha256: await sha256Hex(content) });
    }
    return { files: entries, fingerprint: await sha256Hex(entries) };
  }

  const folder = createCloudFolder({
    cloudStatus: async () => ({ ...status }),
    async runCloudOperation(op: string, fields: object = {}): Promise<never> {
      calls.push(op);
      const { purpose, name: file, content, expectedFingerprint } = fields as Record<string, string>;
      if (op === "list") return (await list(purpose as CloudPurpose)) as never;
      if (op === "read") return { content: files.get(file ?? "") } as never;
      if (expectedFingerprint && (await list("sync")).fingerprint !== expectedFingerprint) {
        throw new CloudSyncError("x", "stale");
      }
      files.set(file ?? "", content ?? "");
      afterWrite();
      return { name: file, verified: true } as never;
    },
  });
  const store = createPageStore({ state: createStateDatabase(name), readShippedText: async () => "[]" });
  await store.saveCollection(items, { replaces: await store.loadCollection() });
  const createWorker = () =>
    new Worker(new URL("./merge-worker.ts", import.meta.url), { type: "module", name });
  const sync = createCloudSync({ store, folder, merge: createMergeClient(createWorker) });

  return {
    files,
    status,
    store,
    sync,
    calls,
    failAfterWrite(act: () => void) {
      afterWrite = act;
    },
    async edit(id: string, change: Partial<MediaRecord>) {
      const before = await store.loadCollection();
      const after = before.map((record) => (record.id === id ? { ...record, ...change } : record));
      await store.saveCollection(after, { replaces: before });
    },
    titles: async () => (await store.loadCollection()).map(({ title }) => title),
    async apply(choice?: "local" | "remote") {
      const preview = await sync.previewCloudSync();
      return sync.applySyncPreview(await choose(preview, choice), preferences);
    },
  };

  async function choose(preview: SyncPreview, choice?: "local" | "remote"): Promise<SyncPreview> {
    if (!choice) return preview;
    const choices = Object.fromEntries(preview.conflicts.map(({ key }) => [key, choice]));
    return sync.buildSyncPreview(preview, choices);
  }
}

type Computer = Awaited<ReturnType<typeof startComputer>>;

function carry(from: Computer, to: Computer): void {
  for (const [name, text] of from.files) to.files.set(name, text);
}

const countsOf = ({ added, edited, deleted }: SyncPreview["counts"]) => [
  added.length,
  edited.length,
  deleted.length,
];

test("two computers keep one collection, and a question is answered once", async () => {
  const here = await startComputer("here", medium("a", { title: "Eins" }), medium("b", { title: "Zwei" }));
  const there = await startComputer("there");
  const first = await here.sync.previewCloudSync();
  expect(countsOf(first.cloudChanges as SyncPreview["counts"])).toEqual([2, 0, 0]);
  await here.apply();
  carry(here, there);
  expect(countsOf((await there.sync.previewCloudSync()).counts)).toEqual([2, 0, 0]);
  await there.apply();
  expect(await there.titles()).toEqual(["Eins", "Zwei"]);

  await here.edit("a", { title: "Hier", year: "1999" });
  await there.edit("a", { title: "Dort" });
  await here.apply();
  carry(here, there);
  const asking = await there.sync.previewCloudSync();
  expect(asking.conflicts).toMatchObject([{ title: "Dort", field: "title", local: "Dort", remote: "Hier" }]);
  await expect(there.sync.applySyncPreview(asking, preferences)).rejects.toMatchObject({ code: "conflict" });
  await there.apply("local");
  carry(there, here);
  const answered = await here.sync.previewCloudSync();
  expect([answered.conflicts, countsOf(answered.counts)]).toEqual([[], [0, 1, 0]]);
  await here.apply();
  expect(await here.store.loadCollection()).toMatchObject([
    { title: "Dort", year: "1999" },
    { title: "Zwei" },
  ]);
});

test("a preview of another state is never applied, and what others can't learn of is taken back", async () => {
  const here = await startComputer("here", medium("a", { title: "Eins" }));
  const there = await startComputer("there", medium("b", { title: "Zwei" }));
  const early = await here.sync.previewCloudSync();
  await there.apply();
  carry(there, here);
  const stale = { code: "stale" };
  await expect(here.sync.applySyncPreview(early, preferences)).rejects.toMatchObject(stale);
  const later = await here.sync.previewCloudSync();
  await expect(here.sync.applySyncPreview(later, preferences, () => false)).rejects.toMatchObject({
    code: "busy",
  });
  await here.edit("a", { title: "Neu" });
  await expect(here.sync.applySyncPreview(later, preferences)).rejects.toMatchObject(stale);

  // The disk is full: nothing was written.
  here.failAfterWrite(() => {
    for (const name of here.files.keys()) if (!there.files.has(name)) here.files.delete(name);
    throw new CloudSyncError("x", "enospc");
  });
  await expect(here.apply()).rejects.toMatchObject({ code: "enospc" });
  expect(await here.titles()).toEqual(["Neu"]);
  // Only the answer is missing.
  here.failAfterWrite(() => {
    throw new CloudSyncError("x", "timeout");
  });
  await here.apply();
  expect(await here.titles()).toEqual(["Neu", "Zwei"]);
  expect(countsOf((await here.sync.previewCloudSync()).counts)).toEqual([0, 0, 0]);
});

test("a damaged file of another computer is named, and changes nothing", async () => {
  const here = await startComputer("here", medium("a", { title: "Eins" }));
  await here.apply();
  const [name = "", text = ""] = [...here.files][0] ?? [];
  const damaged = name.replace(/.{12}\.json$/, "000000000000.json");
  for (const content of [text.replace("Eins", "Zwei"), text.slice(0, -5), ""]) {
    here.files.set(damaged, content);
    await expect(here.sync.previewCloudSync()).rejects.toMatchObject({ file: damaged });
  }
  here.files.delete(damaged);
  expect(countsOf((await here.sync.previewCloudSync()).counts)).toEqual([0, 0, 0]);
  expect(await here.titles()).toEqual(["Eins"]);
});

test("a medium that others would refuse is named, whatever is wrong with it", async () => {
  const place = { kind: "MC", shelf: "3", position: "7", artist: "Bo", title: "Eins" } as const;
  const cases = [medium("a", { ...place, farbe: "rot" } as object), medium("constructor", place)];
  for (const [index, unsound] of cases.entries()) {
    const here = await startComputer(`here-${index}`, medium("b", {}), unsound);
    const failure = { code: "unsound-medium", medium: "MC · 3/7 · Bo · Eins" };
    await expect(here.sync.previewCloudSync()).rejects.toMatchObject(failure);
  }
});

test("the watcher looks closer only when something is new", async () => {
  const here = await startComputer("here", medium("a", {}));
  const seen = vi.fn();
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const stop = here.sync.watchCloudSync(seen);
  await vi.waitFor(() => expect(seen).toHaveBeenCalledTimes(1), PATIENCE);
  const lists = () => here.calls.filter((op) => op === "list").length;
  const before = lists();
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(lists()).toBe(before + 1), PATIENCE);
  await here.edit("a", { title: "Neu" });
  await vi.waitFor(() => {
    vi.advanceTimersByTime(60_000);
    expect(seen).toHaveBeenCalledTimes(2);
  }, PATIENCE);
  stop();
  expect(countsOf(seen.mock.calls[1]?.[0].localChanges)).toEqual([1, 0, 0]);
});

test("a backup is merged without deleting, and restored without the settings of another computer", async () => {
  const here = await startComputer("here", medium("a", { title: "Eins" }), medium("b", { title: "Zwei" }));
  const name = await here.sync.writeCloudBackup(preferences);
  expect(await here.store.readCollectionRevision()).toMatchObject({ dirty: false });
  const text = here.files.get(name) ?? "";
  expect(JSON.parse(text).preferences).toEqual({});

  const there = await startComputer(
    "there",
    medium("a", { title: "Anders" }),
    medium("c", { title: "Drei" }),
  );
  const merge = await there.sync.previewBackupMerge(`\ufeff${text}`);
  expect(merge.conflicts).toMatchObject([{ field: "title", local: "Anders", remote: "Eins" }]);
  const [key = ""] = merge.conflicts.map((conflict) => conflict.key);
  const chosen = await there.sync.buildSyncPreview(merge, { [key]: "remote" });
  await there.sync.applySyncPreview(chosen, preferences);
  expect(await there.titles()).toEqual(["Eins", "Drei", "Zwei"]);

  there.files.set(name, text);
  const restore = await there.sync.previewCloudRestore({ name });
  expect(countsOf(restore.counts)).toEqual([0, 0, 1]);
  expect(await there.sync.applySyncPreview(restore, preferences)).toEqual({ items: expect.any(Array) });
  expect(await there.titles()).toEqual(["Eins", "Zwei"]);
  expect(await there.store.readPageStoreKey("restored-preferences")).toBeUndefined();

  const [copy] = await there.store.listSafetyCopies();
  const local = { name: copy?.createdAt ?? "", localBackupId: copy?.id ?? "" };
  await there.sync.applySyncPreview(await there.sync.previewCloudRestore(local), preferences);
  expect(await there.titles()).toEqual(["Eins", "Drei", "Zwei"]);
});
