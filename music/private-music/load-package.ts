/** Reads an owner's package of tags and covers from the data folder. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { plainPath1501 } from "../../host/files/plain-path";
import { readFileBounded } from "../../host/files/read-bounded";
import { isPlainRecord, objectOf } from "../../shared/json";
import { COVER_ART_ARCHIVE, DISCOGS } from "../../shared/service-addresses";
import type { PreparedIndexRecord1990 } from "../extensions";
import { preparedIndexReader } from "../prepared-index/index-file";
import { COVERS, DIRECTORY, INDEX, inspection, LARGEST_PART, MANIFEST } from "./package";

export interface PrivateMusic {
  /** The package's rows by `matchKey6800` of their files. */
  readonly byLocation: ReadonlyMap<string, PreparedIndexRecord1990>;
  /** Addresses of covers by the key of their release. */
  readonly artwork: ReadonlyMap<string, string>;
  readonly hash: string;
  /** The file of a cover that an address leads to. */
  imageFile(name: string): string | undefined;
}

const LONGEST_KEY = 100;
const LONGEST_ADDRESS = 2000;
const COVER_HOSTS: readonly string[] = [...DISCOGS.imageHosts, new URL(COVER_ART_ARCHIVE).hostname];

/** Files are known by their path and size, wherever their folder lies. */
export function matchKey6800(relativePath: string, size: number): string {
  return `${relativePath.replaceAll("\\", "/").toLowerCase()}\0${size}`;
}

/** Gives nothing where there is no package, and fails for one that isn't whole. */
export async function loadPrivateMusic6800(dataPath: string): Promise<PrivateMusic | undefined> {
  const folder = join(dataPath, DIRECTORY);
  if (!existsSync(join(folder, MANIFEST))) return undefined;
  const { files, hash, records } = await inspection(folder);
  const covers: unknown = JSON.parse((await readFileBounded(join(folder, COVERS), LARGEST_PART)).toString());
  const { artwork, images } = readCovers(covers, new Set(files));

  const byLocation = new Map<string, PreparedIndexRecord1990>();
  const counts = await preparedIndexReader.walk(join(folder, INDEX), (row) => {
    const key = matchKey6800(row.source.relativePath, row.source.bytes);
    if (byLocation.has(key)) {
      throw new Error("Ein Dateipfad ist im privaten Musikindex doppelt enthalten.");
    }
    byLocation.set(key, row);
  });
  if (counts.records !== records) throw new Error("Die Titelzahl des privaten Musikindex stimmt nicht.");
  return {
    byLocation,
    artwork,
    hash,
    imageFile: (name) => (images.has(name) ? plainPath1501(join(folder, "covers", name), folder) : undefined),
  };
}

function readCovers(covers: unknown, files: ReadonlySet<string>) {
  const artwork = new Map<string, string>();
  const images = new Set<string>();
  for (const [key, cover] of Object.entries(objectOf(covers))) {
    if (key.length > LONGEST_KEY || !isPlainRecord(cover)) continue;
    const { file, url } = cover;
    if (typeof file === "string" && files.has(`covers/${file}`)) {
      images.add(file);
      artwork.set(key, `app://klangfach/kf-cover6800/${file}`);
    } else {
      const address = coverAddress(url);
      if (address) artwork.set(key, address);
    }
  }
  return { artwork, images };
}

/** The page loads these by itself, so they lead to nobody but the known archives of covers. */
function coverAddress(value: unknown): string | undefined {
  if (typeof value !== "string" || value.length > LONGEST_ADDRESS || !URL.canParse(value)) return undefined;
  const url = new URL(value);
  const isPlain = url.href === `https://${url.hostname}${url.pathname}`;
  return isPlain && COVER_HOSTS.includes(url.hostname) ? url.href : undefined;
}
