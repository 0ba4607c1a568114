import { join } from "node:path";

/** The program of a worker thread, which the build puts beside the host's own. Tests get a bundle of its source. */
export function workerFile(name: string): string | URL {
  return join(import.meta.dirname, `${name}.js`);
}
