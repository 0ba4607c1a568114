/** Lists what is missing in the sources of the page: translations, and numbers of controls. */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { findUnnumbered, freeFieldNumber } from "./check-field-numbers";
import { findMissingTexts } from "./check-texts";

const repository = resolve(import.meta.dirname, "..");

function pageFiles(): string[] {
  const folders = ["ui", "exchange", "catalogue", "extras"].filter((folder) =>
    existsSync(join(repository, folder)),
  );
  return folders.flatMap((folder) =>
    readdirSync(join(repository, folder), { recursive: true, encoding: "utf8" })
      .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$|^host\b/.test(file))
      .map((file) => join(folder, file)),
  );
}

const sources = pageFiles().map((file) => [file, readFileSync(join(repository, file), "utf8")] as const);
const free = freeFieldNumber(sources.map(([, source]) => source));

const lines = sources.flatMap(([file, source]) => {
  return [
    ...findMissingTexts(file, source).map(({ line, text }) => `${file}:${line}: no table holds "${text}"`),
    ...findUnnumbered(file, source).map(
      ({ control, line }) => `${file}:${line}: this <${control}> has no field number; ${free} is free`,
    ),
  ];
});
for (const line of lines) console.log(line);
process.exitCode = lines.length === 0 ? 0 : 1;
