/** Makes the folder from which the page loads what reads text and barcodes in photos. */
import { copyFile, mkdir, readdir, readFile, stat, utimes, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { sha256Hex } from "../host/files/sha256";

/**
 * Resolved from this file's own folder, so the packages are found whatever folder the command is
 * started in.
 */
const packagesFolder = join(import.meta.dirname, "../node_modules");
const ENGINE = join(packagesFolder, "tesseract.js-core");
const BARCODES = join(packagesFolder, "zxing-wasm");
const MODELS = "/usr/share/tesseract-ocr";
/**
 * Each code is the stem of one model file, so "eng" ends up as eng.traineddata.gz. The length of
 * the list is also how many models must already lie in the folder to avoid the warning.
 */
const LANGUAGES = ["deu", "ell", "eng", "fra", "nld", "por", "rus", "spa"];

/**
 * Both packages call their licence LICENSE, so the copies get names of their own; under one name
 * the second would replace the first.
 */
const COPIES: readonly (readonly [source: string, name: string])[] = [
  [join(ENGINE, "tesseract-core-simd-lstm.wasm"), "tesseract-core-simd-lstm.wasm"],
  [join(ENGINE, "LICENSE"), "tesseract-LICENSE.txt"],
  [join(BARCODES, "dist/reader/zxing_reader.wasm"), "zxing_reader.wasm"],
  [join(BARCODES, "LICENSE"), "zxing-LICENSE.txt"],
];

/**
 * Resolves to the paths of all files, the manifest last. The manifest doesn't list itself.
 */
export async function writeRecognition(folder: string): Promise<string[]> {
  // Must come first: the copies write into this folder, and writeModels may list it.
  await mkdir(folder, { recursive: true });
  const copies = COPIES.map(([source, name]) => renew(join(folder, name), source, copyFile));
  const written = await Promise.all([...copies, ...(await writeModels(folder))]);
  const manifest = join(folder, "assets.json");
  // Runs once everything is written, as describe reads the finished files back to measure and hash
  // them.
  await writeFile(manifest, `${JSON.stringify(await describe(written), undefined, 2)}\n`);
  return [...written, manifest];
}

/** Where no package brings them, they stay as they were put into the folder. */
async function writeModels(folder: string): Promise<(string | Promise<string>)[]> {
  // A missing folder counts as empty and leaves version undefined. Otherwise the first entry is
  // taken as the version.
  const [version] = await readdir(MODELS).catch(() => []);
  if (version === undefined) {
    const models = (await readdir(folder)).filter((name) => name.endsWith(".traineddata.gz"));
    if (models.length < LANGUAGES.length) {
      console.warn(`Klangfach can't read photos: there are no language models in ${folder}`);
    }
    return models.map((name) => join(folder, name));
  }
  return LANGUAGES.map((language) => {
    const model = join(MODELS, version, "tessdata", `${language}.traineddata`);
    return renew(join(folder, `${basename(model)}.gz`), model, pack);
  });
}

async function pack(source: string, target: string): Promise<void> {
  await writeFile(target, await promisify(gzip)(await readFile(source), { level: 9 }));
}

/** Makes a file anew when its source has another time. */
async function renew(
  target: string,
  source: string,
  make: (source: string, target: string) => Promise<void>,
): Promise<string> {
  const [{ atime, mtime }, made] = await Promise.all([stat(source), stat(target).catch(() => undefined)]);
  // A missing target has no time and so is always made. The source's time is taken from its Date,
  // in whole milliseconds, because utimes below writes that same Date: a source at 1000.4 ms gives
  // a target at 1000 ms, and comparing with 1000.4 would make it anew on every run.
  if (made?.mtimeMs !== mtime.getTime()) {
    await make(source, target);
    // Comes last, so a file whose making broke off keeps another time and is made again.
    await utimes(target, atime, mtime);
  }
  return target;
}

async function describe(files: readonly string[]) {
  // Sorted, so that the manifest doesn't depend on the order in which the files were gathered.
  const described = files.toSorted().map(async (file) => {
    const bytes = await readFile(file);
    const sha256 = sha256Hex(bytes);
    return [basename(file), { bytes: bytes.length, sha256 }] as const;
  });
  return {
    versions: {
      "tesseract.js-core": await versionOf(ENGINE),
      "zxing-wasm": await versionOf(BARCODES),
    },
    files: Object.fromEntries(await Promise.all(described)),
  };
}

async function versionOf(folder: string): Promise<string> {
  return JSON.parse(await readFile(join(folder, "package.json"), "utf8")).version;
}
