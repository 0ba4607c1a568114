/** A packed program has no folder of packages, so the one package with native code becomes a module of the host. */
import { cpSync, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { build, type Plugin } from "esbuild";
import { repository } from "../build";
import { installPackages } from "../windows/prepare";
import { windowsFolder } from "../windows/wine";

const MODULE = "./sharp.js";
const NATIVE_FOLDER = "native";

/** Lets the host's programs find the module that is written here. */
export const usePictureModule: Plugin = {
  name: "picture-module",
  setup({ onResolve }) {
    onResolve({ filter: /^sharp$/ }, () => ({ path: MODULE, external: true }));
  },
};

export async function writePictureModule(hostFolder: string): Promise<void> {
  const packages = process.platform === "win32" ? repository : windowsFolder;
  if (packages === windowsFolder) installPackages(repository, windowsFolder);
  const native = join(packages, "node_modules/@img/sharp-win32-x64/lib");
  mkdirSync(hostFolder, { recursive: true });
  cpSync(native, join(hostFolder, NATIVE_FOLDER), { recursive: true });
  const file = readdirSync(native).find((name) => name.endsWith(".node"));
  if (!file) throw new Error(`${native} holds no native module.`);
  await build({
    absWorkingDir: repository,
    // The packages within were written for another kind of module and ask for Node's parts in its way.
    banner: {
      js: 'import { createRequire as createOldRequire } from "node:module"; const require = createOldRequire(import.meta.url);',
    },
    bundle: true,
    entryPoints: ["node_modules/sharp/dist/index.mjs"],
    format: "esm",
    legalComments: "inline",
    logLevel: "warning",
    outfile: join(hostFolder, MODULE),
    platform: "node",
    plugins: [nativePart(`./${NATIVE_FOLDER}/${file}`)],
    target: "node20",
  });
}

/** In place of the search for the native part of the system on which it happens to run. */
function nativePart(file: string): Plugin {
  return {
    name: "native-part",
    setup({ onLoad }) {
      onLoad({ filter: /[\\/]sharp[\\/]dist[\\/]sharp\.mjs$/ }, () => ({
        contents: `import { createRequire } from "node:module";\nexport default createRequire(import.meta.url)(${JSON.stringify(file)});`,
      }));
    },
  };
}
