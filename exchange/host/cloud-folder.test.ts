import { randomUUID } from "node:crypto";
import {
  cpSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import type { CloudFileList, CloudFolderStatus } from "../../shared/cloud-folder";
import { createCloud } from "./cloud-folder";

const cloudFile = (purpose = "sync") => `kf-${purpose}-20270101T120000000-${randomUUID()}.json`;

async function sharedFolder({ settings = testFolder(), folder = testFolder(), computerName = "desk" } = {}) {
  const cloud = createCloud({ userDataPath: settings, pickFolder: async () => folder, computerName });
  const ask = <Answer>(op: string, fields: object = {}) =>
    cloud.request({ op, ...fields }) as Promise<Answer>;
  await ask("selectFolder");
  await ask("configure", { syncEnabled: true, backupEnabled: true });
  const list = () => ask<CloudFileList>("list", { purpose: "sync" });
  const write = async (name: string, content: string) => {
    const { fingerprint } = await list();
    return ask("write", { purpose: "sync", name, content, expectedFingerprint: fingerprint });
  };
  return { cloud, ask, list, write, settings, folder };
}

test("publishes files beside those of other devices, and never takes a name from one", async () => {
  const { ask, list, write, folder } = await sharedFolder();
  const name = cloudFile();
  await expect(write(name, "äöü ✓")).resolves.toEqual({ name, verified: true });
  await expect(ask("read", { purpose: "sync", name })).resolves.toEqual({ content: "äöü ✓" });
  await expect(write(name, "other")).rejects.toMatchObject({ code: "stale" });
  expect(readFileSync(join(folder, name), "utf8")).toBe("äöü ✓");

  const seen = await list();
  writeFileSync(join(folder, cloudFile()), "from another device");
  const late = { purpose: "sync", name: cloudFile(), content: "x", expectedFingerprint: seen.fingerprint };
  await expect(ask("write", late)).rejects.toMatchObject({ code: "stale" });
  await expect(ask("write", { ...late, expectedFingerprint: undefined })).rejects.toMatchObject({
    code: "stale",
  });
  // A backup needs no listing before it, and leaves nothing but itself.
  await ask("write", { purpose: "backup", name: cloudFile("backup"), content: "{}" });
  expect(readdirSync(folder).filter((entry) => entry.startsWith("."))).toEqual([]);
  expect((await list()).files).toHaveLength(2);
});

test("notices a file whose content changed under the same name, size and length", async () => {
  const { list, folder } = await sharedFolder();
  const path = join(folder, cloudFile());
  writeFileSync(path, "one");
  const first = await list();
  writeFileSync(path, "two");
  expect((await list()).fingerprint).not.toBe(first.fingerprint);
});

test("reads no other files than those of a purpose", async () => {
  const { ask } = await sharedFolder();
  for (const name of ["../secret.json", "secret.json", cloudFile("backup"), cloudFile().toUpperCase()]) {
    await expect(ask("read", { purpose: "sync", name })).rejects.toMatchObject({ code: "path" });
  }
});

linuxTest("follows no link out of the folder", async () => {
  const { ask, list, folder } = await sharedFolder();
  const outside = testFolder({ "secret.json": "secret" });
  const name = cloudFile();
  symlinkSync(join(outside, "secret.json"), join(folder, name));
  await expect(ask("read", { purpose: "sync", name })).rejects.toMatchObject({ code: "limit" });
  await expect(list()).rejects.toMatchObject({ code: "path" });
});

test("says what is wrong when the folder vanishes or a purpose is switched off", async () => {
  const { cloud, ask, list, write, folder } = await sharedFolder();
  const moved = join(testFolder(), "moved");
  renameSync(folder, moved);
  await expect(write(cloudFile(), "x")).rejects.toMatchObject({ code: "disconnected" });
  // Somebody else's folder under the old name is not the one that was picked.
  symlinkSync(moved, folder);
  await expect(ask("status")).resolves.toMatchObject({ connected: false, mode: "folder" });
  await ask("configure", { syncEnabled: false });
  await expect(list()).rejects.toMatchObject({ code: "disabled" });
  await expect(ask("configure", { scope: "a\tb" })).rejects.toMatchObject({ code: "scope" });
  const waiting = ask("status");
  cloud.close();
  await expect(waiting).rejects.toMatchObject({ code: "closed" });
});

test("knows a copied program by another id, and the original by its own", async () => {
  const deviceId = async (settings: string, computerName = "desk") => {
    const cloud = createCloud({ userDataPath: settings, pickFolder: async () => undefined, computerName });
    return ((await cloud.request({ op: "status" })) as CloudFolderStatus).deviceId;
  };
  const settings = testFolder();
  const original = await deviceId(settings);
  const copy = testFolder();
  cpSync(settings, copy, { recursive: true });
  const copied = await deviceId(copy);
  expect(copied).not.toBe(original);
  expect(await deviceId(copy)).toBe(copied);
  expect(await deviceId(settings, "laptop")).not.toBe(original);
  expect(await deviceId(settings)).toBe(original);
  // Settings from before there were places keep their id.
  const older = testFolder({ "kf-cloud-v1.json": readFileSync(join(settings, "kf-cloud-v1.json")) });
  expect(await deviceId(older)).toBe(original);
  expect(existsSync(join(older, "kf-device-places.json"))).toBe(true);
});

test("refuses damaged settings, and a ninth request at once", async () => {
  const options = { pickFolder: async () => undefined };
  const damaged = testFolder({ "kf-cloud-v1.json": '{"version":1,"deviceId":"x"}' });
  expect(() => createCloud({ ...options, userDataPath: damaged })).toThrow("Ungültige Ordnereinstellung.");

  const folder = testFolder();
  await mkdir(join(folder, "inside"));
  const cloud = createCloud({ ...options, userDataPath: folder });
  const accepted = Array.from({ length: 8 }, () => cloud.request({ op: "status" }));
  await expect(cloud.request({ op: "status" })).rejects.toMatchObject({ code: "busy" });
  await Promise.all(accepted);
});
