/** What the layer learns from and hands to the person's desktop. */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createAppPaths } from "./app-paths";
import { systemLocale } from "./locale";
import { createShell } from "./shell";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "home-"));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

test("named folders follow the person's desktop, and a set one follows the program", () => {
  mkdirSync(join(home, ".config"));
  // Three kinds of entry: `$HOME` is expanded, an absolute path is taken as it is, and the
  // relative one does not count, so the desktop is expected at its usual place under the home
  // folder.
  writeFileSync(
    join(home, ".config", "user-dirs.dirs"),
    '# comment\nXDG_MUSIC_DIR="$HOME/Musik"\nXDG_DOCUMENTS_DIR="/srv/Texte"\nXDG_DESKTOP_DIR="relative"\n',
  );
  const paths = createAppPaths({
    executable: "/opt/k/klangfach",
    name: "klangfach",
    environment: { HOME: home },
  });
  expect(paths.getPath("music")).toBe(join(home, "Musik"));
  expect(paths.getPath("documents")).toBe("/srv/Texte");
  expect(paths.getPath("desktop")).toBe(join(home, "Desktop"));
  // No path was ever set for `sessionData`: it follows `userData`, first at its default and then
  // at the folder set below.
  expect(paths.getPath("sessionData")).toBe(join(home, ".config", "klangfach"));
  paths.setPath("userData", "/opt/k/Daten/Einstellungen");
  expect(paths.getPath("sessionData")).toBe("/opt/k/Daten/Einstellungen");
  expect(() => paths.setPath("userData", "Daten")).toThrow("absolute");
  expect(() => paths.getPath("nowhere" as "home")).toThrow("nowhere");
});

// Codeset and modifier fall away (`el_GR@euro` gives `el-GR`), and an empty `LANGUAGE` counts as
// unset. The first entry of `LANGUAGE` goes before `LANG`, but not when `LC_ALL` names the C
// locale: then the result is `en-US`, as with nothing set.
test.each([
  [{ LANG: "de_AT.UTF-8" }, "de-AT"],
  [{ LANG: "el_GR@euro", LANGUAGE: "" }, "el-GR"],
  [{ LANG: "en_US.UTF-8", LANGUAGE: "pt_BR:en" }, "pt-BR"],
  [{ LANG: "de_DE.UTF-8", LC_ALL: "C.UTF-8", LANGUAGE: "de" }, "en-US"],
  [{}, "en-US"],
])("the language of %j is %s", (environment, expected) => {
  expect(systemLocale(environment)).toBe(expected);
});

test("opens files and addresses with the desktop's own opener and passes on its refusal", async () => {
  const calls = join(home, "calls");
  // This opener logs the count of its arguments and the first one, so a file name with a blank and
  // a semicolon must show up as `1:` and the whole path. Names in `.odd` end with code 3, which
  // the shell turns into an error.
  writeFileSync(
    join(home, "xdg-open"),
    `#!/bin/sh\necho "$#:$1" >> "${calls}"\ncase "$1" in *.odd) exit 3;; esac\n`,
    { mode: 0o755 },
  );
  const shell = createShell({ PATH: `${home}:/bin:/usr/bin` });
  const file = join(home, "Liste 1;x.pdf");
  writeFileSync(file, "");
  writeFileSync(join(home, "a.odd"), "");

  await shell.openExternal("https://example.org/a b?c='d'");
  expect(await shell.openPath(file)).toBe("");
  expect(await shell.openPath(join(home, "a.odd"))).toContain("a.odd");
  expect(await shell.openPath(join(home, "missing.pdf"))).toContain("missing.pdf");
  // This fails while the address is parsed, and the missing file above at the access check.
  // Neither starts the opener, so the log below holds three calls only.
  await expect(shell.openExternal("--help")).rejects.toThrow("Invalid URL");
  expect(readFileSync(calls, "utf8").split("\n")).toEqual([
    "1:https://example.org/a%20b?c=%27d%27",
    `1:${file}`,
    `1:${join(home, "a.odd")}`,
    "",
  ]);
  // With no opener on the `PATH` the spawn itself fails; `openPath` gives that message as its
  // result and does not reject.
  expect(await createShell({ PATH: home.concat("/none") }).openPath(file)).toContain("xdg-open");
});
