/** What the program's entries have in common, whatever desktop they bring. */
import { lstatSync, realpathSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Desktop } from "../desktop/desktop";
import { undoInterruptedUpdate } from "../install/setup/interrupted-update";
import { pending } from "../install/setup/program-transaction3000";
import { leaveToStandIn } from "../install/setup/recover";
import { errorMessage } from "../shared/errors";
import { failureInWords, ON_NETWORK_DRIVE, PROGRAM_DAMAGED } from "../shared/program-failures";
import { dataPaths } from "./data/data-folder";
import { readLanguageBootstrap3000 } from "./data/language";
import { serviceFactories } from "./service-factories";
import { startHost } from "./start";
import { tr } from "./texts";

/** The host's own files lie in `resources/app` of the program folder. */
export function programDirectoryOf(hostDirectory: string): string {
  return resolve(hostDirectory, "../..");
}

/**
 * Settles once an interrupted update is undone and the start has begun. A desktop gets ready only then, and what the
 * start begins with must come before that.
 */
export async function runProgram(desktop: Desktop, hostDirectory: string): Promise<void> {
  const programDirectory = programDirectoryOf(hostDirectory);
  const wasInterrupted = pending(programDirectory);
  if (wasInterrupted) {
    try {
      if (await leaveToStandIn(programDirectory)) return desktop.app.exit(0);
      await undoInterruptedUpdate(programDirectory);
    } catch (error) {
      console.error(errorMessage(error));
    }
  }
  const hasMixedFiles = pending(programDirectory);
  if (wasInterrupted && !hasMixedFiles) {
    // This is a program of the other version, also where an installer that was at work has ended by now.
    desktop.app.relaunch();
    desktop.app.exit(0);
    return;
  }
  if (process.platform === "win32" && isOnNetwork(programDirectory)) {
    const { language } = readLanguageBootstrap3000(dataPaths(programDirectory));
    desktop.dialog.showErrorBox("Klangfach", failureInWords(language, ON_NETWORK_DRIVE));
  }
  // Not waited for: it needs a desktop that is ready.
  begin(desktop, hostDirectory, hasMixedFiles).catch((error) => {
    // Only a program that isn't whole comes here, before there is anything to end in order.
    console.error(errorMessage(error));
    const { language } = readLanguageBootstrap3000(dataPaths(programDirectory));
    desktop.dialog.showErrorBox(
      tr("Klangfach konnte nicht starten", language),
      `${failureInWords(language, PROGRAM_DAMAGED)}\n\n${errorMessage(error)}`,
    );
    desktop.app.exit(1);
  });
}

/** Windows tells the real place of a folder, also where the network has a letter of its own. */
function isOnNetwork(folder: string): boolean {
  try {
    return realpathSync.native(folder).startsWith("\\\\");
  } catch {
    return false;
  }
}

async function begin(desktop: Desktop, hostDirectory: string, hasMixedFiles: boolean): Promise<void> {
  // Without them the window would stay empty.
  for (const file of ["preload.cjs", "web/index.html", "web/load-app.js", "web/app.js"])
    lstatSync(join(hostDirectory, file));
  const programDirectory = programDirectoryOf(hostDirectory);
  await startHost({ desktop, hostDirectory, programDirectory, services: serviceFactories, hasMixedFiles });
}
