/** Stands in for `host/processes/worker-file.ts` in tests, where nothing is built: bundles the worker's source in memory. */
import { resolve } from "node:path";
import { buildSync } from "esbuild";
import { hostWorkers } from "../../../tools/host-workers";

const bundles = new Map<string, URL>();

export function workerFile(name: string): URL {
  const bundle = bundles.get(name) ?? bundleWorker(name);
  bundles.set(name, bundle);
  return bundle;
}

function bundleWorker(name: string): URL {
  const { outputFiles } = buildSync({
    absWorkingDir: resolve(import.meta.dirname, "../../.."),
    entryPoints: [hostWorkers[name] ?? name],
    bundle: true,
    format: "esm",
    platform: "node",
    write: false,
  });
  const code = Buffer.from(outputFiles[0]?.contents ?? "").toString("base64");
  return new URL(`data:text/javascript;base64,${code}`);
}
