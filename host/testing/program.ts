import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { BuildEdition } from "../build-edition";
import { dataPaths } from "../data/data-folder";
import { testFolder } from "../files/testing/test-folder";
import type { ServiceFactories } from "../services";
import { startHost } from "../start";
import { createWindowLayout110 } from "../windows/layout";
import { createPlayerWindows } from "../windows/player-windows";
import { attachWindowRecovery100 } from "../windows/recovery";
import { createFakeDesktop, type FakeDesktopOptions } from "./fake-desktop";
import { openPage } from "./fake-page";

const BUILD = { edition: "demo", version: "3.0.0", versionCode: 70, displayLabel: "DIZ-3.0.0-R1-ID70F" };
const MARKER = {
  format: "DIZ-PORTABLE-DATA-1",
  dataId: "0a1b2c3d-0000-4000-8000-00000000000f",
  profile: "Profil",
  layout: 2,
};
const HOST_FOLDER = "resources/app";

/** A program folder with its data, as an installation leaves it. */
export function programFolder({
  build = {},
  files = {},
}: {
  build?: object;
  files?: Record<string, string>;
} = {}) {
  const programDirectory = testFolder({
    "Daten/Datenstand.json": JSON.stringify(MARKER),
    [`${HOST_FOLDER}/build-edition.json`]: JSON.stringify({ ...BUILD, ...build }),
    [`${HOST_FOLDER}/web/index.html`]: "<!doctype html>",
    ...files,
  });
  const { userDataPath, sessionDataPath } = dataPaths(programDirectory);
  mkdirSync(userDataPath, { recursive: true });
  mkdirSync(sessionDataPath, { recursive: true });
  return { programDirectory, hostDirectory: join(programDirectory, HOST_FOLDER) };
}

interface ProgramOptions extends FakeDesktopOptions {
  services?: ServiceFactories;
  edition?: BuildEdition;
  platform?: NodeJS.Platform;
  folder?: ReturnType<typeof programFolder>;
  hasMixedFiles?: boolean;
}

/** Starts the program on a desktop without a screen. */
export function startProgram({
  services = {},
  edition = "demo",
  platform = "linux",
  folder = programFolder({ build: { edition } }),
  hasMixedFiles = false,
  ...desktopOptions
}: ProgramOptions = {}) {
  const fake = createFakeDesktop(desktopOptions);
  const started = startHost({ desktop: fake.desktop, ...folder, services, edition, platform, hasMixedFiles });
  return { ...fake, started, folder };
}

/** A program whose main window is open, and its page. */
export async function openProgram(options?: ProgramOptions) {
  const program = startProgram(options);
  await program.started;
  const [window] = program.windows;
  if (!window) throw new Error(`No main window: ${program.boxes}`);
  return { ...program, window, page: openPage(program, window) };
}

/** The same with the windows of the player, which stand as the file about them says. */
export function openPlayerProgram(layout: object, options?: ProgramOptions) {
  const files = { "Daten/Einstellungen/window-layout110.json": JSON.stringify(layout) };
  const services = {
    windowLayout: createWindowLayout110,
    playerWindows: createPlayerWindows,
    windowRecovery: attachWindowRecovery100,
  };
  return openProgram({ services, folder: programFolder({ files }), ...options });
}
