import { createCipheriv, randomBytes } from "node:crypto";
import { symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { accountStrings } from "../../desktop/testing/account-strings";
import { sha256Hex } from "../../host/files/sha256";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import { createOwnerOneDrive1990 } from "./owner-onedrive";
import { DIRECTORY, FORMAT, loadPrivateSources2000 } from "./prepared-sources";
import { ROOT, type ShareServer, startShareServer } from "./testing/share-server";

const SETUP = `Daten/${DIRECTORY}`;
const file = { id: "1", itemId: "2", cloudSource1990: "", relative: "Vorbereitet.mp3", bytes: 5, mtime: 0 };

function sealedLink(link: string) {
  const [key, iv] = [randomBytes(32), randomBytes(12)];
  const cipher = createCipheriv("aes-256-gcm", key, iv);
  const ciphertext = Buffer.concat([cipher.update(link), cipher.final(), cipher.getAuthTag()]);
  const texts = { key, iv, ciphertext };
  return Object.fromEntries(Object.entries(texts).map(([name, bytes]) => [name, bytes.toString("base64")]));
}

/** A program folder with prepared sources. */
function prepare(link: string, seed: object = {}): string {
  const inventory = JSON.stringify({
    rootIdentity3000: `${ROOT}\n0a0b0c0d-0000-0000-0000-000000000001`,
    time: 0,
    files: [file],
  });
  const index = { root: "M:\\Musik", sha256: sha256Hex("index") };
  const whole = { revision: "1", ...sealedLink(link), index, inventory: sha256Hex(inventory), ...seed };
  return testFolder({
    [`${SETUP}/Quellen.json`]: JSON.stringify({ format: FORMAT, schema: 1, seed: whole }),
    [`${SETUP}/music-index1990.jsonl.gz`]: "index",
    [`${SETUP}/owner-inventory1990.json`]: inventory,
  });
}

async function openPrepared(program: string, folder: string, { fetcher }: ShareServer) {
  const setup = await loadPrivateSources2000(program);
  const share = createOwnerOneDrive1990({
    dataPath: folder,
    userDataPath: folder,
    safeStorage: accountStrings("Mira"),
    fetcher,
    seed: setup?.seed,
    inventoryFile: setup?.inventoryFile,
  });
  onTestFinished(share.close);
  return share;
}

test("prepared sources bring their link and its listing, and a newer one replaces no link of the user's", async () => {
  await using server = await startShareServer();
  server.files.set("Neu.mp3", { bytes: Buffer.alloc(5) });
  const folder = testFolder();
  const share = await openPrepared(prepare(server.link), folder, server);
  expect(await share.list(false)).toEqual([file]);
  expect(server.asked.filter((address) => address.includes("Render"))).toEqual([]);
  expect(await share.list(true)).toMatchObject([{ relative: "Neu.mp3", cloudSource1990: "" }]);

  const newer = (replaced: string) =>
    prepare(`${server.link}?new`, { revision: "2", replaces: [sha256Hex(replaced)] });
  const linkOf = async (program: string) => {
    const before = server.asked.length;
    await (await openPrepared(program, folder, server)).list(true);
    return server.asked[before];
  };
  expect(await linkOf(newer("another"))).toBe("GET 1drv.ms/f/c/secret");
  await share.saveSettings(`${server.link}/own`);
  expect(await linkOf(newer(`${server.link}/own`))).toBe("GET 1drv.ms/f/c/secret/own");
});

linuxTest("prepared sources are taken as a whole or not at all", async () => {
  const link = "https://1drv.ms/f";
  expect(await loadPrivateSources2000(testFolder())).toBeUndefined();
  const broken = [
    prepare("http://1drv.ms/f"),
    prepare("https://example.com/f"),
    prepare(link, { key: "AAAA" }),
    prepare(link, { inventory: sha256Hex("another") }),
    prepare(link, { index: { root: "" } }),
  ];
  const altered = prepare(link);
  writeFileSync(join(altered, SETUP, "music-index1990.jsonl.gz"), "other");
  for (const program of [...broken, altered]) {
    await expect(loadPrivateSources2000(program)).rejects.toThrow("private_sources_invalid");
  }
});

linuxTest("prepared sources are read only where the program's own data lies", async () => {
  const linked = testFolder();
  symlinkSync(join(prepare("https://1drv.ms/f"), "Daten"), join(linked, "Daten"));
  await expect(loadPrivateSources2000(linked)).rejects.toThrow("private_sources_invalid");
});
