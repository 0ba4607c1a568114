/** Small packages of tags and covers, whole ones and damaged ones. */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { gzipSync } from "node:zlib";
import { sha256Hex } from "../../../host/files/sha256";
import { testFolder } from "../../../host/files/testing/test-folder";
import { DIRECTORY } from "../package";

export const INDEX = "music-index1990.jsonl.gz";
export const COVER = `${"c".repeat(64)}.jpg`;
export const UNUSED = `${"d".repeat(64)}.png`;

export function row(number: number, fields: object = {}) {
  return {
    sourceFileId: `${number}`.repeat(64),
    source: { relativePath: `Pop\\${number}.mp3`, bytes: 1000 + number },
    metadataStatus: "OK",
    audio: { bitrateBps: 192_000, durationSeconds: 200 },
    title: `Title ${number}`,
    artist: "Mira Tal",
    album: "Wellen",
    genre: "Pop",
    year: 1990,
    language: { code: "deu", source: "Datei-Tag" },
    release: { key: "wellen", album: "Wellen (LP)", cover: true, match: "Vorschlag" },
    ...fields,
  };
}

export interface Parts {
  rows?: readonly object[];
  covers?: object;
  manifest?: object;
  /** What lies in the folder otherwise than the manifest says. */
  changed?: Readonly<Record<string, string>>;
}

/** Writes a package and gives its folder and the digest by which it is known. */
export function makePackage(
  { rows = [row(1), row(2)], covers = {}, manifest = {}, changed = {} }: Parts = {},
  base = testFolder(),
) {
  const folder = join(base, DIRECTORY);
  const files: Record<string, string | Buffer> = {
    [INDEX]: gzipSync(rows.map((line) => `${JSON.stringify(line)}\n`).join("")),
    "covers.json": JSON.stringify(covers),
    [`covers/${COVER}`]: "cover",
    [`covers/${UNUSED}`]: "unused",
  };
  const proofs = Object.entries(files).map(([name, content]) => {
    return [name, { bytes: Buffer.byteLength(content), sha256: sha256Hex(content) }];
  });
  const text = JSON.stringify({
    format: "DIZ-PRIVATE-METADATA-6800",
    records: rows.length,
    files: Object.fromEntries(proofs),
    ...manifest,
  });
  for (const [name, content] of Object.entries({ ...files, ...changed, "Metadaten.json": text })) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  return { folder, hash: sha256Hex(text) };
}
