import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { ACCOUNTS_SCRIPT, createSourceDiscovery1980, DRIVES_SCRIPT } from "./discovery";
import { isOneDriveMusicFolder3000, oneDriveMusicFolder } from "./one-drive-folders";
import { VOLUMES_SCRIPT } from "./volumes";

const account = { root: "C:\\Users\\a\\OneDrive", cid: "00AB45CD67EF8901" };

test("a folder's kind comes from the drives, the accounts and its own name", async () => {
  const discovery = createSourceDiscovery1980({
    env: { OneDriveCommercial: "D:\\Firma" },
    driveReader: async () => [
      { path: "C:\\", kind: "Fixed" },
      { path: "Z:\\", kind: "Network" },
      { path: "Y:\\Musik", kind: "Network" },
      null,
    ],
    accountReader: async () => [account],
  });
  const kinds = () =>
    [
      "\\\\server\\music",
      "z:/Musik",
      "Z:\\OneDrive\\Klangfach",
      "Y:\\Musik",
      "c:/users/A/onedrive/x",
      "D:\\Firma",
      "D:\\Firma2",
      "D:\\Daten\\OneDrive - Firma\\Musik",
      "D:\\Daten\\OneDriveAlt\\Musik",
    ].map(discovery.kind);
  expect(kinds().slice(0, 3)).toEqual(["smb", "local", "onedrive"]);
  await discovery.load();
  const found = ["smb", "smb", "smb", "local", "onedrive", "onedrive", "local", "onedrive", "local"];
  expect(kinds()).toEqual(found);
});

test("an account that the environment and Windows both name is offered once, with its id", async () => {
  const accountReader = vi.fn(async () => [
    account,
    { root: "Relative\\OneDrive" },
    { root: "C:\\x\\..\\OneDrive" },
    { root: 5 },
  ]);
  const create = () =>
    createSourceDiscovery1980({
      env: { OneDrive: "C:/Users/a/OneDrive/", OneDriveConsumer: "C:\\Users\\a\\OneDrive" },
      driveReader: async () => [{ path: "Z:\\", kind: "Network" }],
      accountReader,
    });
  const discovery = create();
  await Promise.all([discovery.load(), discovery.load()]);
  expect(accountReader).toHaveBeenCalledTimes(1);
  expect(discovery.oneDriveRoots()).toEqual([account.root]);
  expect(discovery.accountFor("c:/users/a/onedrive/klangfach/")).toEqual({
    root: account.root,
    cid: account.cid.toLowerCase(),
  });
  expect(discovery.accountFor("C:\\Users\\a\\OneDrive\\Musik")).toBeNull();

  const candidates = discovery.candidates();
  expect(candidates).toEqual([
    {
      id: expect.stringMatching(/^source1980-[0-9a-f]{16}$/),
      kind: "onedrive",
      path: `${account.root}\\Klangfach`,
    },
    { id: expect.stringMatching(/^source1980-[0-9a-f]{16}$/), kind: "smb", path: "Z:\\" },
  ]);
  const again = create();
  await again.load();
  expect(again.candidates()).toEqual(candidates);
});

test("failed and senseless answers of Windows are none", async () => {
  const discovery = createSourceDiscovery1980({
    env: {},
    driveReader: async () => {
      throw new Error("Timeout");
    },
    accountReader: async () => ({ root: account.root }),
  });
  await discovery.load();
  expect([discovery.oneDriveRoots(), discovery.candidates()]).toEqual([[], []]);
});

test.each([
  ["c:/users/a/onedrive/Klangfach/", true],
  ["C:\\Users\\a\\OneDrive\\Musik\\Klangfach", false],
  ["C:\\Users\\a\\OneDrive\\x\\..\\Klangfach", false],
  ["C:\\Users\\a\\OneDrive", false],
  ["Klangfach", false],
  ["/home/a/OneDrive/Klangfach", true],
])("whether %s is an account's music folder: %s", (path, isMusicFolder) => {
  expect(isOneDriveMusicFolder3000(path, [account.root, "/home/a/OneDrive", 5])).toBe(isMusicFolder);
});

test("an owner's music folder is the earlier one, or that of the only account", async () => {
  const home = testFolder({ "first/Klangfach/a.mp3": "", "second/Klangfach/a.mp3": "", "linked/a.txt": "" });
  symlinkSync(join(home, "first/Klangfach"), join(home, "linked/Klangfach"));
  const find = (parents: string[], previous?: string) =>
    oneDriveMusicFolder(
      parents.map((parent) => join(home, parent)),
      (operation) => operation(),
      previous && join(home, previous),
    );
  expect(await find(["first", "first/"])).toBe(join(home, "first/Klangfach"));
  expect(await find(["first", "second"])).toBeNull();
  expect(await find(["first", "second"], "second/Klangfach")).toBe(join(home, "second/Klangfach"));
  expect(await find(["linked"])).toBeNull();
  expect(await find(["missing"])).toBeNull();
});

test.each([
  [DRIVES_SCRIPT, ["path", "kind"]],
  [ACCOUNTS_SCRIPT, ["root", "cid"]],
  [VOLUMES_SCRIPT, ["drive", "id"]],
])("a question to Windows names the fields that are read, and needs no quoting", (script, fields) => {
  for (const field of fields) expect(script).toContain(`${field} = $_.`);
  expect(script).not.toMatch(/["`]/);
});
