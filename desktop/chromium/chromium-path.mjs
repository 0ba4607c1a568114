import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** The installed Chromium: `KLANGFACH_CHROMIUM` when it is set, otherwise the first one on the path. */
export function chromiumPath() {
  if (process.env.KLANGFACH_CHROMIUM) return process.env.KLANGFACH_CHROMIUM;
  for (const folder of (process.env.PATH ?? "").split(delimiter)) {
    for (const name of ["chromium", "chromium-browser", "google-chrome"]) {
      const file = join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // Not here: look in the next place.
      }
    }
  }
  return undefined;
}

const DEBIAN_SHELL = "/usr/lib/chromium/chromium-headless-shell";

/**
 * For windows that nobody sees: Chromium's pages without the browser around them, as Electron has them too. They are
 * there much sooner. Where Debian's package for that is missing, the whole browser does it.
 */
export function headlessChromiumPath() {
  const hasShell = !process.env.KLANGFACH_CHROMIUM && existsSync(DEBIAN_SHELL);
  return hasShell ? DEBIAN_SHELL : chromiumPath();
}
