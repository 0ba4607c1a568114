/** Lists what is missing in the sources of the page: translations, numbers of controls, and elements for its styles. */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { findUnnumbered, freeFieldNumber } from "./check-field-numbers";
import { findLostClasses, wordsOf } from "./check-styles";
import { findDeadTexts, findMissingTexts } from "./check-texts";

const repository = resolve(import.meta.dirname, "..");
const PAGE_FOLDERS = ["records", "texts", "documents", "ui", "exchange", "catalogue", "extras"];
const HOST_FOLDERS = ["shared", "host", "desktop", "audio", "music", "install"];
/** Where each text stands with its translations. */
const TABLES = /^(?:texts\/|shared\/program-failures)/;

const files = [...PAGE_FOLDERS, ...HOST_FOLDERS]
  .filter((folder) => existsSync(join(repository, folder)))
  .flatMap((folder) =>
    readdirSync(join(repository, folder), { recursive: true, encoding: "utf8" }).map((file) =>
      join(folder, file).replaceAll("\\", "/"),
    ),
  );
const read = (names: readonly string[]) =>
  names.map((file) => [file, readFileSync(join(repository, file), "utf8")] as const);
const sources = read(files.filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file)));
const isOfPage = (file: string) =>
  PAGE_FOLDERS.includes(file.split("/")[0] ?? "") && !/^\w+\/host\//.test(file);
const pageSources = sources.filter(([file]) => isOfPage(file));
const free = freeFieldNumber(pageSources.map(([, source]) => source));

const lines = pageSources.flatMap(([file, source]) => {
  return [
    ...findMissingTexts(file, source).map(({ line, text }) => `${file}:${line}: no table holds "${text}"`),
    ...findUnnumbered(file, source).map(
      ({ control, line }) => `${file}:${line}: this <${control}> has no field number; ${free} is free`,
    ),
  ];
});
const dead = findDeadTexts(sources.flatMap(([file, source]) => (TABLES.test(file) ? [] : [source])));
lines.push(...dead.map((text) => `texts: nobody says "${text}" any more; was it worded anew?`));
const words = wordsOf(pageSources.flatMap(([file, source]) => (file.includes("/testing/") ? [] : [source])));
const styleSheets = read(files.filter((file) => file.endsWith(".css") && isOfPage(file)));
lines.push(
  ...styleSheets.flatMap(([file, styles]) =>
    findLostClasses(styles, words).map(
      ({ line, name }) => `${file}:${line}: nothing has the class "${name}" any more`,
    ),
  ),
);
for (const line of lines) console.log(line);
process.exitCode = lines.length === 0 ? 0 : 1;
