/** A packed program has no folder of packages, so the one package with native code becomes a module of the host. */
import { cpSync, mkdirSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { build, type Plugin } from "esbuild";
import { repository } from "../build";
import { commonLicence, type Licence, licenceOf, licencesOf } from "../licences";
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

/** Answers the licences of all that goes in there. */
export async function writePictureModule(hostFolder: string): Promise<Licence[]> {
  const packages = process.platform === "win32" ? repository : windowsFolder;
  if (packages === windowsFolder) installPackages(repository, windowsFolder);
  const library = join(packages, "node_modules/@img/sharp-win32-x64");
  const native = join(library, "lib");
  mkdirSync(hostFolder, { recursive: true });
  cpSync(native, join(hostFolder, NATIVE_FOLDER), { recursive: true });
  const file = readdirSync(native).find((name) => name.endsWith(".node"));
  if (!file) throw new Error(`${native} holds no native module.`);
  const { metafile } = await build({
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
    metafile: true,
    outfile: join(hostFolder, MODULE),
    platform: "node",
    plugins: [nativePart(`./${NATIVE_FOLDER}/${file}`)],
    target: "node20",
  });
  const { part, text } = licenceOf(library);
  // It says which other libraries are in there, and which of these three applies to each.
  const parts = readFileSync(join(library, "README.md"), "utf8").trim();
  const common = ["LGPL-3", "GPL-3", "MPL-1.1"].map(commonLicence);
  return [...licencesOf([metafile], repository), { part, text: [parts, text, ...common].join("\n\n\n") }];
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
