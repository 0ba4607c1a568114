/**
 * Reads the music sources that somebody prepared in the data folder. The link in them is sealed, but its key lies beside
 * it: whoever may read the folder may use the link.
 */
import { lstatSync } from "node:fs";
import { join } from "node:path";
import { hashFile } from "../../host/files/hash-file";
import { readFileBounded } from "../../host/files/read-bounded";
import { isSha256Hex, isText } from "../../shared/checks";
import { isPlainRecord } from "../../shared/json";
import { ONEDRIVE } from "../../shared/service-addresses";
import type { OwnerIndex } from "../contract";
import { type LinkSeed, openSeed } from "./link";
import { isLinkHost, isPlainAddress } from "./requests";

export interface PreparedSources {
  readonly seed: LinkSeed & { readonly index: OwnerIndex };
  readonly index: OwnerIndex;
  readonly inventoryFile: string;
}

export const FORMAT = "DIZ-PERSONAL-SOURCES-2000";
export const DIRECTORY = "Quelleneinrichtung-Privat2000";
const MIB = 1024 * 1024;
const LARGEST_SETUP = 16_384;
const LONGEST_REVISION = 128;
const LONGEST_ROOT = 32_760;
const LONGEST_BASE64 = 8192;
const KEY_BYTES = 32;
const IV_BYTES = 12;
const PROOF_BYTES = 16;

const invalid = () => new Error("private_sources_invalid");

/** Gives nothing where nobody prepared anything, and fails for a setup that isn't whole. */
export async function loadPrivateSources2000(programDirectory: string): Promise<PreparedSources | undefined> {
  const data = join(programDirectory, "Daten");
  const folder = join(data, DIRECTORY);
  const file = join(folder, "Quellen.json");
  if (!lstatSync(file, { throwIfNoEntry: false })) return undefined;
  if (![data, folder].every((path) => lstatSync(path).isDirectory()) || !lstatSync(file).isFile()) {
    throw invalid();
  }
  const seed = checkedSeed(JSON.parse((await readFileBounded(file, LARGEST_SETUP)).toString()));
  requireLink(openSeed(seed));

  const { root, sha256 } = seed.index;
  const index = join(folder, "music-index1990.jsonl.gz");
  const inventoryFile = join(folder, "owner-inventory1990.json");
  await requireFile(index, 180 * MIB, sha256);
  await requireFile(inventoryFile, 32 * MIB, seed.inventory);
  return { seed, index: { file: index, ...(root && { root }), ...(sha256 && { sha256 }) }, inventoryFile };
}

function checkedSeed(setup: unknown): PreparedSources["seed"] {
  const seed = isPlainRecord(setup) && setup.format === FORMAT && setup.schema === 1 ? setup.seed : undefined;
  if (!isPlainRecord(seed) || !isPlainRecord(seed.index)) throw invalid();
  const { root } = seed.index;
  const isNamed = isText(seed.revision, LONGEST_REVISION) && seed.revision !== "";
  if (!isNamed || !isText(root, LONGEST_ROOT) || root === "" || /[\0-\x1f]/.test(root)) throw invalid();
  const isSealed =
    bytesIn(seed.key) === KEY_BYTES &&
    bytesIn(seed.iv) === IV_BYTES &&
    (bytesIn(seed.ciphertext) ?? 0) > PROOF_BYTES;
  if (!isSealed) throw invalid();
  return seed as unknown as PreparedSources["seed"];
}

/** How many bytes a Base64 text stands for, if it is the one text that stands for them. */
function bytesIn(text: unknown): number | undefined {
  if (!isText(text, LONGEST_BASE64)) return undefined;
  const bytes = Buffer.from(text, "base64");
  return bytes.toString("base64") === text ? bytes.length : undefined;
}

function requireLink(link: string): void {
  const url = new URL(link);
  const isKnown = isLinkHost(url.hostname) || url.hostname.endsWith(`.${ONEDRIVE.files}`);
  if (!isPlainAddress(url) || !isKnown) throw invalid();
}

async function requireFile(path: string, mostBytes: number, digest: unknown): Promise<void> {
  const status = lstatSync(path);
  if (!status.isFile() || status.size > mostBytes) throw invalid();
  if (digest === undefined) return;
  if (!isSha256Hex(digest) || (await hashFile(path))?.sha256 !== digest) throw invalid();
}
