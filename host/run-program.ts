/** What the program's entries have in common, whatever desktop they bring. */
import { resolve } from "node:path";
import type { Desktop } from "../desktop/desktop";
import { pending, undoInterruptedUpdate } from "../install/setup/interrupted-update";
import { errorMessage } from "../shared/errors";
import { serviceFactories } from "./service-factories";
import { startHost } from "./start";

/** The host's own files lie in `resources/app` of the program folder. */
export function programDirectoryOf(hostDirectory: string): string {
  return resolve(hostDirectory, "../..");
}

export function runProgram(desktop: Desktop, hostDirectory: string): void {
  const programDirectory = programDirectoryOf(hostDirectory);
  const start = (hasMixedFiles = false) =>
    startHost({
      ...{ desktop, hostDirectory, programDirectory, services: serviceFactories, hasMixedFiles },
    }).catch((error) => {
      // Only a program that isn't whole comes here, before there is anything to end in order.
      console.error(errorMessage(error));
      desktop.app.exit(1);
    });
  if (!pending(programDirectory)) {
    start();
    return;
  }
  undoInterruptedUpdate(programDirectory).then(
    () => {
      desktop.app.relaunch();
      desktop.app.exit(0);
    },
    (error) => {
      // An installer at work, of which the start tells, may have ended by now.
      console.error(errorMessage(error));
      start(pending(programDirectory));
    },
  );
}
