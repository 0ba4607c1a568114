/** The program that knows recordings by their sound, for Windows: always the same release of it. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { sha256Hex } from "../../host/files/sha256";
import { zipEntries } from "../../install/zip-entries";
import { repository } from "../build";
import { commonLicence, type Licence } from "../licences";

const ADDRESS =
  "https://github.com/acoustid/chromaprint/releases/download/v1.5.1/chromaprint-fpcalc-1.5.1-windows-x86_64.zip";
const SHA256 = "36b478e16aa69f757f376645db0d436073a42c0097b6bb2677109e7835b59bbc";

const SOURCES = "https://github.com/acoustid/chromaprint";

export interface FingerprintTool {
  readonly program: Buffer;
  readonly licence: Licence;
}

/** Fetches it once, and never takes another file than the one that was looked at. */
export async function fingerprintTool(): Promise<FingerprintTool> {
  const kept = join(repository, "out/downloads/fpcalc.zip");
  const archive = existsSync(kept) ? readFileSync(kept) : await fetchArchive();
  const sha256 = sha256Hex(archive);
  if (sha256 !== SHA256) throw new Error(`${ADDRESS} has another content than expected: ${sha256}`);
  const read = (wanted: RegExp) => [...zipEntries(archive, (name) => wanted.test(name)).values()];
  const [tool] = read(/\/fpcalc\.exe$/);
  if (!tool) throw new Error(`${ADDRESS} holds no fpcalc.exe.`);
  mkdirSync(dirname(kept), { recursive: true });
  writeFileSync(kept, archive);
  const texts = read(/\/(licen[cs]e|copying)[^/]*$/i).map(({ data }) => data.toString("utf8").trim());
  const licence = {
    part: "fpcalc 1.5.1 (LGPL-2.1)",
    text: [`Its sources: ${SOURCES}`, ...texts, commonLicence("LGPL-2.1")].join("\n\n\n"),
  };
  return { program: tool.data, licence };
}

async function fetchArchive(): Promise<Buffer> {
  const response = await fetch(ADDRESS);
  if (!response.ok) throw new Error(`${ADDRESS} answered with ${response.status}.`);
  return Buffer.from(await response.arrayBuffer());
}
