import { spawnSync } from "node:child_process";
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { clearWorkFolders, createWorkFolder, keepWorkFolder } from "./work-folder";

test("what ended processes left is taken away, but nothing that is worked in", async () => {
  const parent = testFolder({ "Klangfach/Klangfach.exe": "", ".other-1/file": "" });
  const own = createWorkFolder(parent, ".diz-install-");
  const { pid } = spawnSync(process.execPath, ["--version"], { stdio: "ignore" });
  const leave = (prefix: string) => {
    const name = basename(own).replace(".diz-install-", prefix).replace(`-${process.pid}-`, `-${pid}-`);
    mkdirSync(join(parent, name));
    writeFileSync(join(parent, name, "file"), "");
    return name;
  };
  leave(".diz-history-");
  leave("diz-verified-update-");
  const kept = leave("diz-history-");
  keepWorkFolder(join(parent, kept));

  const next = createWorkFolder(parent, ".in-arbeit-");
  const used = [".other-1", "Klangfach", kept, basename(own), basename(next)].sort();
  expect(readdirSync(parent).sort()).toEqual(used);

  leave("diz-verified-update-");
  await clearWorkFolders(parent);
  expect(readdirSync(parent).sort()).toEqual(used);
});
