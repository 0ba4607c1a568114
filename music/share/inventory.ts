/** Lists the music of the shared folder. A listing is complete and proven, or there is none. */

import { randomUUID } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { atomicWrite } from "../../host/files/atomic-write";
import { sha256Hex } from "../../host/files/sha256";
import { dataNames } from "../../shared/data-names";
import { isPlainRecord } from "../../shared/json";
import { jsonTexts, pieces } from "../catalogue/json-texts";
import { readLargeDocument } from "../catalogue/large-document";
import type { Connection } from "./connection";
import type { SharedFile } from "./contract";
import { sourceError3000 } from "./errors";
import type { LinkSeed } from "./link";
import { listFolders } from "./listing";
import { type ProvenFolder, readFolder } from "./proof";
import type { ShareSettings } from "./settings";

export interface Inventory {
  list(force?: boolean, caller?: AbortSignal): Promise<SharedFile[]>;
  /** How many titles a running listing has found so far. */
  readonly found: number | undefined;
  /** The next request lists the folder anew. */
  forget(): Promise<void>;
}

interface InventoryOptions {
  readonly connection: Connection;
  readonly dataPath: string;
  readonly seed?: LinkSeed | undefined;
  /** A listing that comes with an owner's setup. */
  readonly inventoryFile?: string | undefined;
}

interface StoredInventory {
  readonly revision?: unknown;
  readonly time?: unknown;
  readonly source?: unknown;
  readonly rootIdentity3000?: unknown;
  readonly files: SharedFile[];
}

const REVISION = 1;
const LIFE_MS = 24 * 60 * 60 * 1000;

export function createInventory({ connection, dataPath, inventoryFile, seed }: InventoryOptions): Inventory {
  const file = join(dataPath, dataNames.shareInventory);
  let found: number | undefined;
  let running: { readonly revision: number; readonly files: Promise<SharedFile[]> } | undefined;

  /** What was listed before, if it is of this folder. */
  async function readPrior(
    { allowLegacy, fingerprint, seedMatches }: ShareSettings,
    identity: string,
  ): Promise<StoredInventory | undefined> {
    const cached = await readStored(file);
    const isOfLink = cached?.source === fingerprint || (cached?.source === undefined && allowLegacy);
    if (cached?.rootIdentity3000 === identity && isOfLink) return cached;
    if (!inventoryFile || !seed?.inventory || !seedMatches) return undefined;
    const text = await readFile(inventoryFile, "utf8").catch(() => undefined);
    if (text === undefined || sha256Hex(text) !== seed.inventory) return undefined;
    const supplied = await readStored(inventoryFile);
    return supplied?.rootIdentity3000 === identity ? supplied : undefined;
  }

  async function store(
    files: readonly SharedFile[],
    { fingerprint }: ShareSettings,
    { identity }: ProvenFolder,
    check: () => void,
  ): Promise<void> {
    check();
    await mkdir(dataPath, { recursive: true });
    const content = {
      revision: REVISION,
      time: Date.now(),
      source: fingerprint,
      rootIdentity3000: identity,
      files,
    };
    await atomicWrite(file, checked(pieces(jsonTexts(content)), check), {
      temporary: join(dataPath, `.onedrive-${randomUUID()}.tmp`),
    });
    check();
  }

  async function listAnew(
    settings: ShareSettings,
    folder: ProvenFolder,
    check: () => void,
    caller?: AbortSignal,
  ) {
    const signal = connection.endSignal(caller);
    const { namespace } = settings;
    const { requests } = connection;
    const onFound = (files: number) => {
      found = files;
    };
    onFound(0);
    const files = await listFolders({ requests, folder, namespace, signal, check, onFound });
    const again = await readFolder(requests, folder, signal);
    if (again.identity !== folder.identity) throw sourceError3000("onedrive_source_changed");
    if (again.itemCount !== folder.itemCount) throw sourceError3000("onedrive_listing");
    await store(files, settings, folder, check);
    return files;
  }

  async function start(settings: ShareSettings, force: boolean, caller?: AbortSignal): Promise<SharedFile[]> {
    const { revision } = connection;
    const check = () => connection.checkRevision(revision, caller);
    if (force) found = 0;
    try {
      check();
      if (force) await connection.open(true, caller);
      return await connection.inFolder(async (folder) => {
        check();
        const prior = force ? undefined : await readPrior(settings, folder.identity);
        check();
        return prior && isFresh(prior) ? prior.files : listAnew(settings, folder, check, caller);
      }, caller);
    } catch (error) {
      throw connection.fail(error, revision);
    }
  }

  return {
    get found() {
      return found;
    },
    async list(force = false, caller) {
      await connection.ready;
      connection.requireNoSave();
      const settings = await connection.requireLink();
      // Another link's listing is no answer for this one.
      if (running?.revision === connection.revision) return running.files;
      const listing = { revision: connection.revision, files: start(settings, force, caller) };
      running = listing;
      try {
        return await listing.files;
      } finally {
        if (running === listing) running = found = undefined;
      }
    },
    forget: () => rm(file, { force: true }).catch(() => undefined),
  };
}

function isFresh({ revision, time }: StoredInventory): boolean {
  const isRecent = typeof time === "number" && time <= Date.now() && Date.now() - time < LIFE_MS;
  // A prepared listing has no time.
  return time === 0 || (revision === REVISION && isRecent);
}

async function readStored(file: string): Promise<StoredInventory | undefined> {
  try {
    const { items, rest } = readLargeDocument(createReadStream(file), "files");
    const files: SharedFile[] = [];
    for await (const some of items) {
      if (!some.every(isSharedFile)) return undefined;
      files.push(...some);
    }
    const stored = rest();
    return isPlainRecord(stored) && Array.isArray(stored.files) ? { ...stored, files } : undefined;
  } catch {
    return undefined;
  }
}

function isSharedFile(value: unknown): value is SharedFile {
  if (!isPlainRecord(value)) return false;
  const { bytes, cloudSource1990, id, itemId, mtime, relative } = value;
  return (
    [id, itemId, cloudSource1990, relative].every((text) => typeof text === "string") &&
    [bytes, mtime].every((number) => typeof number === "number")
  );
}

/** Ends before the file takes its place when the listing is no longer wanted. */
async function* checked(content: AsyncIterable<Buffer>, check: () => void): AsyncIterable<Buffer> {
  yield* content;
  check();
}
