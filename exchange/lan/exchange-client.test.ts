import { afterEach, expect, test, vi } from "vitest";
import { buildSyncFile, readSyncFile } from "../../documents/sync-file";
import { recordLocalChanges } from "../../documents/sync-merge";
import { emptySyncSnapshot } from "../../documents/sync-snapshot";
import { normalizePreferences } from "../../records/settings/preferences";
import { medium } from "../../records/testing/media";
import { REQUEST_CHANNELS } from "../../shared/bridge";
import { type CloudFolderStatus, DEFAULT_CLOUD_SCOPE } from "../../shared/cloud-folder";
import { joinText } from "../../shared/long-text";
import { settled } from "../../ui/shell/base/storage";
import { baseKeyOf } from "../../ui/shell/store/collection-transactions";
import { createPageStore } from "../../ui/shell/store/page-store";
import { createStateDatabase } from "../../ui/shell/store/state-database";
import { COLLECTION_CHANGED } from "../../ui/shell/store/stored-collection";
import { syncBaseKey } from "../sync/cloud-folder";
import {
  applyExchangePreview,
  buildExchangePayload,
  previewExchangePayload,
  renewExchangePreview,
  storeExchangeBase,
} from "./exchange-client";

const name = "exchange-client-test";
const MergeWorker = Worker;
afterEach(async () => {
  vi.unstubAllGlobals();
  delete window.KFNative;
  await settled(indexedDB.deleteDatabase(name));
});

const status = { deviceId: "computer-1", binding: "", scope: "" };

/** A program with a database of its own. */
function startComputer() {
  const program = new URL("../sync/merge-worker.ts", import.meta.url);
  vi.stubGlobal("Worker", function startWorker() {
    return new MergeWorker(program, { type: "module", name });
  });
  window.KFNative = {
    cloudRequest(requestId) {
      const detail = { requestId, success: true, result: status };
      queueMicrotask(() => window.dispatchEvent(new CustomEvent(REQUEST_CHANNELS.cloud.answer, { detail })));
    },
  };
  const state = createStateDatabase(name);
  return { state, store: createPageStore({ state, readShippedText: async () => "[]" }) };
}

test("a question that a medium raises while its preview is open is asked, and stops nothing else", async () => {
  const { store } = startComputer();
  const here = await store.saveCollection([medium("a", { title: "Eins" })]);
  const sent = await buildExchangePayload(store);
  await storeExchangeBase(store, sent);
  const taken = await readSyncFile(joinText(sent.payload), DEFAULT_CLOUD_SCOPE);
  const changed = recordLocalChanges(taken, [medium("a", { title: "Vom Handy" })], "phone-0001");
  const preview = await previewExchangePayload(store, await buildSyncFile(changed, DEFAULT_CLOUD_SCOPE));
  expect(preview.conflicts).toEqual([]);

  await store.saveCollection([medium("a", { title: "Hier" })], { replaces: here });
  const apply = applyExchangePreview(store, preview, normalizePreferences({}), () => true);
  await expect(apply).rejects.toThrow(COLLECTION_CHANGED);
  expect((await renewExchangePreview(store, preview)).conflicts).toMatchObject([
    { field: "title", local: "Hier", remote: "Vom Handy" },
  ]);
});

test("a number that an earlier version used in the folder and with the phone stands for two changes", async () => {
  const { state, store } = startComputer();
  const DESK = "11111111-1111-4111-8111-111111111111";
  const titled = (title: string) => [medium("a", { title })];
  const first = recordLocalChanges(emptySyncSnapshot(), titled("Eins"), DESK);
  const inFolder = await buildSyncFile(recordLocalChanges(first, titled("Zwei"), DESK), DEFAULT_CLOUD_SCOPE);
  const baseKey = baseKeyOf(await syncBaseKey(status as CloudFolderStatus));
  await state.write((entries) => entries.putLarge(baseKey, inFolder), "");
  await store.saveCollection(titled("Zwei"));

  const onPhone = recordLocalChanges(emptySyncSnapshot(), titled("Drei"), DESK);
  const preview = await previewExchangePayload(store, await buildSyncFile(onPhone, DEFAULT_CLOUD_SCOPE));
  expect(preview.conflicts).toMatchObject([{ field: "title", local: "Zwei", remote: "Drei" }]);
});
