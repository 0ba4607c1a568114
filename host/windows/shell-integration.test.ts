import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testFolder } from "../files/testing/test-folder";
import { APP_ID, createWindowsIntegration } from "./shell-integration";

type Details = Electron.ShortcutDetails;

/** A computer whose shortcuts are JSON files. */
function computer(files: Record<string, Partial<Details> | string> = {}) {
  const texts = Object.entries(files).map(([path, value]) => [
    path,
    typeof value === "string" ? value : JSON.stringify(value),
  ]);
  const folder = testFolder({ "data/x": "", "desktop/x": "", ...Object.fromEntries(texts) });
  const program = join(folder, "Klangfach.exe");
  const paths: Record<string, string> = {
    exe: program,
    desktop: join(folder, "desktop"),
    appData: join(folder, "roaming"),
    userData: join(folder, "data"),
  };
  const app = { isPackaged: true, getPath: (name: string) => paths[name] ?? "" };
  const write = vi.fn((file: string, _operation: string, details: Details) => {
    writeFileSync(file, JSON.stringify(details));
    return true;
  });
  const shell = {
    readShortcutLink: (file: string): Details => JSON.parse(readFileSync(file, "utf8")),
    writeShortcutLink: write as never,
  };
  const renew = (version = "DIZ-3") =>
    createWindowsIntegration("win32").configureShortcuts(app as never, shell, version);
  const menu = "roaming/Microsoft/Windows/Start Menu/Programs/Velquor-Software";
  const shortcut = (place = "desktop"): Details =>
    shell.readShortcutLink(join(folder, place, "Klangfach.lnk"));
  return { app, folder, menu, program, renew, shell, shortcut, write };
}

test("both shortcuts are written once for each version, and a changed one again", () => {
  const { folder, menu, program, renew, shortcut, write } = computer();
  expect(renew()).toEqual({ error: "" });
  const written = {
    target: program,
    cwd: folder,
    args: "",
    description: "DIZ-3",
    icon: join(folder, "resources/app/assets/klangfach-desktop.ico"),
    iconIndex: 0,
    appUserModelId: APP_ID,
  };
  expect([shortcut(), shortcut(menu)]).toEqual([written, written]);
  renew();
  expect(write).toHaveBeenCalledTimes(2);

  const own = { ...written, description: "Meine Musik" };
  writeFileSync(join(folder, "desktop/Klangfach.lnk"), JSON.stringify({ ...own, args: "--x" }));
  renew();
  expect(shortcut()).toEqual(own);
  renew("DIZ-4");
  expect(shortcut().description).toBe("DIZ-4");
});

test("another program's shortcut stays, and the next start tries again", () => {
  const foreign = { target: "D:\\Spiele\\klang.exe" };
  const { folder, menu, renew, shortcut } = computer({ "desktop/Klangfach.lnk": foreign });
  expect(renew().error).toBe("Der Name Klangfach wird bereits für eine andere Verknüpfung verwendet.");
  expect([shortcut(), shortcut(menu).description]).toEqual([foreign, "DIZ-3"]);
  expect(existsSync(join(folder, "data/diz-shortcut-version.json"))).toBe(false);
});

test("a program that moved takes its shortcut along, and those of former versions go", () => {
  const { folder, program, renew, shortcut } = computer({
    "data/diz-shortcut-version.json": "{",
    "desktop/Klangfach.lnk": { target: "E:\\Alt\\KLANGFACH.EXE" },
    "desktop/DIZ Startauswahl.lnk": { target: "C:\\PowerShell.exe", args: "-File diz-startauswahl.ps1" },
    "desktop/DIZ Startauswahl R3.lnk": { target: "C:\\notepad.exe" },
  });
  writeFileSync(
    join(folder, "desktop/Klangfach Demo45.lnk"),
    JSON.stringify({ target: program.toUpperCase() }),
  );
  expect(renew()).toEqual({ error: "" });
  expect(shortcut().target).toBe(program);
  const left = ["Klangfach Demo45", "DIZ Startauswahl", "DIZ Startauswahl R3"].map((name) =>
    existsSync(join(folder, `desktop/${name}.lnk`)),
  );
  expect(left).toEqual([false, false, true]);
});

test("elsewhere nothing is touched", () => {
  const { app, shell, write } = computer();
  const window = { setAppDetails: vi.fn() };
  const elsewhere = createWindowsIntegration("linux");
  elsewhere.configureWindow(app as never, window, "DIZ-3");
  expect(elsewhere.configureShortcuts(app as never, shell, "DIZ-3")).toEqual({ skipped: true });
  expect([write, window.setAppDetails].flatMap(({ mock }) => mock.calls)).toEqual([]);
  createWindowsIntegration("win32").configureWindow(app as never, window, "DIZ-3");
  expect(window.setAppDetails.mock.calls[0]?.[0]).toMatchObject({
    appId: APP_ID,
    relaunchDisplayName: "DIZ-3",
  });
});
