/**
 * Local copies of covers. None is listed or served unless its digest shows the very bytes that were decoded when the
 * cover was loaded: to decode them again would take most of the time until a page of covers shows.
 */
import { lstat, mkdir } from "node:fs/promises";
import { join } from "node:path";
import {
  type CoverEntry,
  type CoverIndex,
  coverKey,
  isCoverEntry,
  MOST_COVERS,
} from "../../host/data/cover-index";
import { atomicWrite } from "../../host/files/atomic-write";
import { readFileBounded } from "../../host/files/read-bounded";
import { sha256Hex } from "../../host/files/sha256";
import type { ImageInfo } from "../../host/image/info";
import { isPossibleCover } from "../../host/image/scale";
import { workAhead } from "../../shared/async";
import { isSha256Hex } from "../../shared/checks";
import { localCoverAddress } from "../../shared/discogs";
import { CodedError, errorCode } from "../../shared/errors";
import { keepOnDisk } from "./discogs-settings";

const MOST_COVER_BYTES = 8 * 1024 * 1024;
const MOST_CACHE_BYTES = 1024 * 1024 * 1024;
/** Files that are checked at once. The others of Node's four workers stay free for music and files. */
const CHECKS_AT_ONCE = 2;
const SIZES_AT_ONCE = 64;

export interface Cover {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly mime: string;
}

interface CoverCacheOptions {
  folder: string;
  index: () => CoverIndex["covers"];
  decodeImage: (bytes: Uint8Array) => Promise<ImageInfo>;
}

interface CoverCache {
  /** The copy of a cover, proven anew; nothing when it is missing or isn't what it was. */
  read(key: string): Promise<Cover | undefined>;
  /** The local addresses of all proven copies by the covers' own addresses. */
  list(): Promise<Record<string, string>>;
  /** Keeps a copy of a cover, and gives what the index must say of it; nothing when a proven one is there. */
  add(url: string, load: () => Promise<Uint8Array>): Promise<CoverEntry | undefined>;
  close(): void;
}

export function createCoverCache({ folder, index, decodeImage }: CoverCacheOptions): CoverCache {
  /** The files that held their picture when they were last read. */
  const proofs = new Map<string, string>();
  const running = new Map<string, Promise<unknown>>();
  let isClosed = false;

  /** The index may have been tampered with, and an address must never lead out of the folder. */
  function entryOf(key: string): CoverEntry | undefined {
    const covers = index();
    const entry = Object.hasOwn(covers, key) ? covers[key] : undefined;
    return !isClosed && isCoverEntry(key, entry) ? entry : undefined;
  }

  async function read(key: string): Promise<Cover | undefined> {
    const entry = entryOf(key);
    proofs.delete(key);
    if (!entry) return undefined;
    try {
      const stamp = await stampOf(key, entry);
      const bytes = await readFileBounded(join(folder, key), MOST_COVER_BYTES);
      if (isClosed || sha256Hex(bytes) !== entry.sha256) return undefined;
      proofs.set(key, stamp);
      return { bytes, mime: entry.mime };
    } catch {
      return undefined;
    }
  }

  async function isProven(key: string): Promise<boolean> {
    const entry = entryOf(key);
    const stamp = entry && (await stampOf(key, entry).catch(() => undefined));
    if (stamp === undefined || proofs.get(key) === stamp) return stamp !== undefined;
    // The start asks for the list, and so may a page that opens meanwhile.
    const reading = running.get(key) ?? read(key).finally(() => running.delete(key));
    running.set(key, reading);
    return (await reading) !== undefined;
  }

  /** Changes with each change of the file. Fails for anything but a file of a possible size. */
  async function stampOf(key: string, { sha256, mime }: CoverEntry): Promise<string> {
    const status = await lstat(join(folder, key), { bigint: true });
    if (!status.isFile() || status.size > MOST_COVER_BYTES) throw new Error("No cover");
    return [status.ino, status.size, status.mtimeNs, status.ctimeNs, sha256, mime].join();
  }

  async function sizeOf(key: string): Promise<number> {
    try {
      const status = await lstat(join(folder, key));
      return status.isFile() ? status.size : 0;
    } catch (error) {
      if (errorCode(error) === "ENOENT") return 0;
      throw error;
    }
  }

  async function measure(keys: readonly string[]): Promise<number> {
    let total = 0;
    for await (const { result } of workAhead(keys.filter(isSha256Hex), SIZES_AT_ONCE, sizeOf)) {
      const size = await result;
      if (size > MOST_COVER_BYTES) throw new CodedError("cache_io", "Ungültige Covergröße.");
      total += size;
      if (total > MOST_CACHE_BYTES) {
        throw new CodedError("cache_io", "Der Covercache überschreitet 1 GiB.");
      }
    }
    return total;
  }

  async function typeOf(bytes: Uint8Array): Promise<ImageInfo["mime"]> {
    const info = await decodeImage(bytes).catch(() => undefined);
    if (!info || !isPossibleCover(info)) throw new CodedError("invalid_image", "Ungültiges Coverbild.");
    return info.mime;
  }

  return {
    read,

    async list() {
      const found: [string, string][] = [];
      const checks = workAhead(Object.keys(index()), CHECKS_AT_ONCE, isProven);
      for await (const { item: key, result } of checks) {
        const url = (await result) && entryOf(key)?.url;
        if (url) found.push([url, localCoverAddress(key)]);
      }
      return Object.fromEntries(found);
    },

    async add(url, load) {
      const key = coverKey(url);
      if (await read(key)) return undefined;
      const others = Object.keys(index()).filter((other) => other !== key);
      if (others.length >= MOST_COVERS) {
        throw new CodedError("cache_io", "Die maximale Anzahl lokaler Cover ist erreicht.");
      }
      const taken = await measure(others);
      const bytes = await load();
      const mime = await typeOf(bytes);
      if (taken + bytes.length > MOST_CACHE_BYTES) {
        throw new CodedError("cache_io", "Der Covercache ist voll (1 GiB).");
      }
      await keepOnDisk(async () => {
        await mkdir(folder, { recursive: true });
        await atomicWrite(join(folder, key), bytes);
      });
      return { url, sha256: sha256Hex(bytes), mime };
    },

    close() {
      isClosed = true;
      proofs.clear();
    },
  };
}
