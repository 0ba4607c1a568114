import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { accountStrings } from "../../desktop/testing/account-strings";
import { testFolder } from "../../host/files/testing/test-folder";
import type { MusicLocation1500 } from "../../shared/music";
import type { SharedFile } from "./contract";
import { createOwnerOneDrive1990 } from "./owner-onedrive";
import { LIBRARY, ROOT, type ShareServer, startShareServer } from "./testing/share-server";

const SETTINGS = "kf-owner-source1990.json";
const sound = (length: number) => ({ bytes: Buffer.alloc(length, length) });

function openShare({ fetcher }: ShareServer, folder: string, account = "Mira") {
  const options = { dataPath: folder, userDataPath: folder, safeStorage: accountStrings(account), fetcher };
  const share = createOwnerOneDrive1990(options);
  onTestFinished(share.close);
  return share;
}

const locationOf = ({ bytes, cloudSource1990, itemId, mtime, relative }: SharedFile) =>
  ({
    relativePath: relative,
    cloudSource1990,
    cloudItemId3100: itemId,
    size: bytes,
    mtimeMs: mtime,
  }) as MusicLocation1500;

async function read(share: ReturnType<typeof openShare>, file: SharedFile): Promise<Buffer> {
  const { openStream1990 } = await share.source(locationOf(file));
  const blocks: Uint8Array[] = [];
  const stream = await openStream1990?.(AbortSignal.timeout(30_000));
  for await (const block of stream ?? []) blocks.push(block);
  return Buffer.concat(blocks);
}

const landing = (id: string, library = LIBRARY) =>
  `https://onedrive.live.com/?${new URLSearchParams({ id, ...(library && { listurl: library }) })}`;

test("a proven link is kept for the user's account alone, and nobody hears it again", async () => {
  await using server = await startShareServer();
  server.files.set("a.mp3", sound(3));
  const folder = testFolder();
  const share = openShare(server, folder);
  const checked = await share.checkSettings(` ${server.link} `);
  expect(checked).toMatchObject({ verified: true, configured: false, empty: false });
  expect(await share.ready).toBe(false);
  const saved = await share.saveSettings(server.link);
  expect(saved).toMatchObject({ verified: true, configured: true, storageAvailable: true });
  const [file] = await share.list(false);
  const written = [SETTINGS, "kf-owned-cloud1990.json"].map((name) =>
    readFileSync(join(folder, name), "utf8"),
  );
  expect(JSON.stringify([checked, saved, file, written, share])).not.toContain("1drv.ms");

  const again = openShare(server, folder);
  expect(await again.ready).toBe(true);
  // Somebody skips the title that asked first.
  const skipped = new AbortController();
  const first = again.ensureVerified3000({ allowSaved: false, signal: skipped.signal });
  const second = again.ensureVerified3000({ allowSaved: false });
  skipped.abort();
  await expect(first).rejects.toMatchObject({ code: "source_cancelled" });
  expect(await second).toMatchObject({ verified: true, saved: false });
  expect(await again.list(false)).toEqual([file]);
  // The folder was deleted and made anew: the link has to be entered again.
  server.folderId = "{0A0B0C0D-0000-0000-0000-000000000002}";
  await expect(again.list(true)).rejects.toMatchObject({ code: "onedrive_source_changed" });
  await expect(again.checkSettings(server.link)).rejects.toMatchObject({ code: "onedrive_source_changed" });

  const stranger = openShare(server, folder, "Jon");
  expect(await stranger.ready).toBe(false);
  expect(await stranger.settingsStatus()).toMatchObject({
    configured: true,
    errorCode: "source_settings_reenter",
  });
  expect(readFileSync(join(folder, SETTINGS), "utf8")).toBe(written[0]);
});

test.each([
  ["onedrive_link_invalid", "http://1drv.ms/f/c/secret", []],
  ["onedrive_link_invalid", "https://example.com/f", []],
  ["onedrive_link_invalid", "https://1drv.ms/f#part", []],
  ["onedrive_link_invalid", undefined, "https://example.com/steal"],
  ["onedrive_auth_required", undefined, "https://login.live.com/login"],
  ["onedrive_link_expired", undefined, [{ part: "1drv.ms", answer: 404 }]],
  ["onedrive_folder_missing", undefined, [{ part: "GetFolder", answer: 404 }]],
  ["onedrive_access", undefined, [{ part: "GetFolder", answer: 403 }]],
  ["onedrive_busy", undefined, [429, 503, 429].map((answer) => ({ part: "1drv.ms", answer }))],
  ["onedrive_folder_not_root", undefined, landing(`${LIBRARY}/Musik/Klangfach`)],
  ["onedrive_folder_required", undefined, landing(`${LIBRARY}/Musik`)],
  ["onedrive_share_unsupported", undefined, landing(ROOT, "/teams/music/Documents")],
  ["onedrive_link_invalid", undefined, `${landing(ROOT)}&listurl=x`],
])("%s refuses a link", async (code, link, trouble) => {
  await using server = await startShareServer();
  if (typeof trouble === "string") server.landing = trouble;
  else server.faults.push(...trouble);
  const share = openShare(server, testFolder());
  await expect(share.saveSettings(link ?? server.link)).rejects.toMatchObject({ code });
  expect(await share.settingsStatus()).toMatchObject({ configured: false, verified: false });
  expect(server.asked.filter((address) => address.includes("example.com"))).toEqual([]);
});

test.each([landing(ROOT), landing(ROOT, ""), `${landing("0123456789ABCDEF!s1", "")}&spopath=${ROOT}`])(
  "the address that a link leads to may name the folder in several ways: %s",
  async (address) => {
    await using server = await startShareServer();
    server.landing = address;
    const share = openShare(server, testFolder());
    expect(await share.saveSettings(server.link)).toMatchObject({ verified: true });
  },
);

test("a listing is complete, or there is none", async () => {
  await using server = await startShareServer({ rowsPerPage: 2 });
  const paths = [
    "Jörg's/Lied.mp3",
    "a.mp3",
    "b.flac",
    "c.txt",
    "Leer/Bild.jpg",
    "Pop/Neu/d.ogg",
    "Pop/e.m4a",
  ];
  for (const [index, path] of paths.entries()) server.files.set(path, sound(index + 1));
  const share = openShare(server, testFolder());
  await share.saveSettings(server.link);
  const music = paths.filter((path) => !/txt|jpg/.test(path)).sort();
  const list = async (force: boolean) => (await share.list(force)).map(({ relative }) => relative).sort();
  server.faults.push({ part: "Render", answer: 503 });
  server.faults.push({
    part: "Render",
    answer: (response) => void response.write("{", () => response.destroy()),
  });
  expect(await list(false)).toEqual(music);

  // A folder's rows lack a file that its parent counts.
  server.hidden.add("e.m4a");
  expect(await list(true)).toEqual(music);
  // Nobody counts the root's files but the folder itself.
  server.hidden.add("a.mp3");
  await expect(share.list(true)).rejects.toMatchObject({ code: "onedrive_listing" });
  expect(await share.settingsStatus()).toMatchObject({ verified: false, errorCode: "onedrive_listing" });
  const before = server.asked.length;
  expect(await list(false)).toEqual(music);
  expect(server.asked.slice(before).filter((address) => address.includes("Render"))).toEqual([]);
});

test("files are read and removed only as they were listed", async () => {
  await using server = await startShareServer();
  for (const name of ["a.wav", "b.wav"]) server.files.set(name, sound(5000));
  const share = openShare(server, testFolder());
  await share.saveSettings(server.link);
  const [first, second] = await share.list(false);
  if (!first || !second) throw new Error("Two files were shared");
  expect(await read(share, first)).toEqual(Buffer.from(sound(5000).bytes));
  server.faults.push({
    part: "download",
    answer: (response) =>
      void response.writeHead(200, { "Content-Length": 5000 }).write("cut", () => response.destroy()),
  });
  await expect(read(share, first)).rejects.toMatchObject({ code: "onedrive_unavailable" });
  const foreign = { ...first, cloudSource1990: "0".repeat(64) };
  await expect(read(share, foreign)).rejects.toMatchObject({ code: "onedrive_listing" });
  await expect(read(share, { ...first, relative: "../a.wav" })).rejects.toMatchObject({
    code: "onedrive_listing",
  });

  const { canTrash, file } = await share.trackFileInfo(locationOf(first));
  expect(canTrash).toBe(true);
  const seenLater = await share.trackFileInfo(locationOf(second));
  const confirm = () => {
    // Somebody saves another file under the name in the last moment.
    server.files.set(second.relative, { bytes: Buffer.alloc(5000), mtime: 1_700_000_000_500 });
  };
  await expect(
    share.trashTrackFile(locationOf(second), seenLater.file, undefined, confirm),
  ).rejects.toMatchObject({ code: "onedrive_file_changed" });
  await share.trashTrackFile(locationOf(first), file, undefined, () => {});
  expect([...server.files.keys()]).toEqual([second.relative]);
  server.files.set(second.relative, sound(4000));
  await expect(read(share, second)).rejects.toMatchObject({ code: "onedrive_listing" });
});

test("a guest whom the service forgot overnight comes back through the link, and nobody notices", async () => {
  await using server = await startShareServer();
  for (const name of ["a.wav", "b.wav"]) server.files.set(name, sound(5000));
  const folder = testFolder();
  const share = openShare(server, folder);
  await share.saveSettings(server.link);
  const [first, second] = await share.list(false);
  if (!first || !second) throw new Error("Two files were shared");
  const visits = () => server.asked.filter((address) => address.includes("1drv.ms")).length;

  server.forgetGuests();
  const both = await Promise.all([read(share, first), read(share, second)]);
  expect(both.map(({ length }) => length)).toEqual([5000, 5000]);
  server.forgetGuests();
  const { canTrash, file } = await share.trackFileInfo(locationOf(first));
  expect(canTrash).toBe(true);
  server.forgetGuests();
  await share.trashTrackFile(locationOf(first), file, undefined, () => {});
  // Nothing is known of the folder by now, so it is listed.
  await share.ensureVerified3000({ allowSaved: false });
  server.forgetGuests();
  expect(await share.list(false)).toEqual([second]);
  expect(visits()).toBe(6);

  // Who is refused all the same isn't let in by asking again.
  const refusals = [1, 2, 3].map(() => ({ part: "GetFileBy", answer: 403 }));
  server.faults.push(...refusals);
  await expect(share.trackFileInfo(locationOf(second))).rejects.toMatchObject({ code: "onedrive_access" });
  expect(server.faults).toHaveLength(1);
});
