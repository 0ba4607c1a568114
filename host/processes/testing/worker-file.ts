/** Stands in for `host/processes/worker-file.ts` in tests, where nothing is built: bundles the workers' sources in memory. */
import { basename, resolve } from "node:path";
import { buildSync } from "esbuild";
import { hostWorkers } from "../../../tools/host-workers";

let bundles: ReadonlyMap<string, URL> | undefined;

export function workerFile(name: string): URL {
  bundles ??= bundleWorkers();
  const bundle = bundles.get(name);
  if (!bundle) throw new Error(`There is no worker ${name}`);
  return bundle;
}

/** All of them take no longer than one. */
function bundleWorkers(): ReadonlyMap<string, URL> {
  const { outputFiles } = buildSync({
    absWorkingDir: resolve(import.meta.dirname, "../../.."),
    entryPoints: hostWorkers,
    outdir: "workers",
    bundle: true,
    format: "esm",
    platform: "node",
    write: false,
  });
  return new Map(
    outputFiles.map(({ contents, path }) => {
      const code = Buffer.from(contents).toString("base64");
      return [basename(path, ".js"), new URL(`data:text/javascript;base64,${code}`)];
    }),
  );
}
