/** Lists what is missing in the sources of the page: translations, and numbers of controls. */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { findUnnumbered, freeFieldNumber } from "./check-field-numbers";
import { findDeadTexts, findMissingTexts } from "./check-texts";

const repository = resolve(import.meta.dirname, "..");
const PAGE_FOLDERS = ["ui", "exchange", "catalogue", "extras"];
const HOST_FOLDERS = ["shared", "host", "desktop", "audio", "music", "install"];
/** Where each text stands with its translations. */
const TABLES = /^(?:ui\/texts\/|shared\/program-failures)/;

const sources = [...PAGE_FOLDERS, ...HOST_FOLDERS]
  .filter((folder) => existsSync(join(repository, folder)))
  .flatMap((folder) =>
    readdirSync(join(repository, folder), { recursive: true, encoding: "utf8" })
      .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
      .map((file) => join(folder, file).replaceAll("\\", "/")),
  )
  .map((file) => [file, readFileSync(join(repository, file), "utf8")] as const);
const pageSources = sources.filter(
  ([file]) => PAGE_FOLDERS.includes(file.split("/")[0] ?? "") && !/^\w+\/host\//.test(file),
);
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
lines.push(...dead.map((text) => `ui/texts: nobody says "${text}" any more; was it worded anew?`));
for (const line of lines) console.log(line);
process.exitCode = lines.length === 0 ? 0 : 1;
