/**
 * How the collection's records lie in the object database: in blocks that are written once and never changed. A save
 * writes the blocks whose records changed, and a copy of the whole collection is nothing but the list of its blocks.
 */

import type { MediaRecord } from "../../../records/record";
import { isPlainRecord, sameValue } from "../../../shared/json";
import { findKeys, readEach, settled } from "../base/storage";
import type { StoredCollection } from "./stored-collection";

export const COLLECTION_KEY = "collection";
const BLOCK_PREFIX = "record-block:";
const LIST_PREFIX = "record-list:";
/** So many that one is written in a moment, and so few that all are read in one. */
const BLOCKS = 128;

/** Stands in a stored document in place of its records. An older program may have left the records themselves. */
interface RecordsReference {
  recordList: string;
}

interface RecordList {
  /** The order of the records. */
  ids: string[];
  /** By their number. */
  blocks: ReadonlyMap<number, Block>;
  /** A copy refers to it, so it stays with all its blocks. */
  kept: boolean;
  /** When the last copy was made. */
  keptAt?: number;
}

interface KeyedList extends RecordList {
  key: string;
}

interface Block {
  key: string;
  /** A kept list holds it too. */
  kept: boolean;
}

/** The records of a block, by their id. */
type BlockRecords = ReadonlyMap<string, MediaRecord>;

/** The records of a collection that can still be read, whatever is wrong with them or with the others. */
export interface Remains {
  records: unknown[];
  /** None is missing. */
  isWhole: boolean;
}

interface StoredRecords {
  /** Records that didn't change since the last call are the same objects. They must not be changed. */
  readCollection(store: IDBObjectStore): Promise<unknown>;
  writeCollection(store: IDBObjectStore, collection: StoredCollection): Promise<void>;
  /** With its records in the document itself. */
  writeWhole(store: IDBObjectStore, collection: StoredCollection): Promise<void>;
  /** Whether the database gives back exactly this collection. */
  holdsCollection(store: IDBObjectStore, collection: StoredCollection): Promise<boolean>;
  /** Keeps the collection's records for good, and gives what stands for them in a copy. */
  keepRecords(store: IDBObjectStore): Promise<unknown>;
  /** The records of a copy. */
  readRecords(store: IDBObjectStore, reference: unknown): Promise<unknown>;
  /** The document is the collection as it lies in the database. */
  readRemains(store: IDBObjectStore, document: unknown): Promise<Remains>;
}

export function createStoredRecords(): StoredRecords {
  /** The collection that was last read or written here. */
  let known:
    | { key: string; items: readonly MediaRecord[]; blocks: ReadonlyMap<number, BlockRecords> }
    | undefined;
  /** The list that holds these records, if it still exists. */
  const keys = new WeakMap<readonly MediaRecord[], string>();

  function remember(key: string, items: readonly MediaRecord[]): void {
    if (known?.key !== key) known = { key, items, blocks: blocksOf(items) };
    keys.set(items, key);
  }

  /** Reuses the blocks of the collection before whose records are all the same. */
  async function writeList(
    store: IDBObjectStore,
    items: readonly MediaRecord[],
    before: KeyedList | undefined,
  ): Promise<KeyedList> {
    const knownBlocks = known?.key === before?.key ? known?.blocks : undefined;
    const blocks = new Map<number, Block>();
    for (const [number, records] of blocksOf(items)) {
      const former = before?.blocks.get(number);
      if (before && former && holdsSameRecords(knownBlocks?.get(number), records)) {
        blocks.set(number, { key: former.key, kept: former.kept || before.kept });
      } else {
        const key = BLOCK_PREFIX + crypto.randomUUID();
        // One after the other, so that the page can draw in between.
        await settled(store.put([...records.values()], key));
        blocks.set(number, { key, kept: false });
      }
    }
    const key = LIST_PREFIX + crypto.randomUUID();
    const list: RecordList = { ids: items.map(({ id }) => id), blocks, kept: false };
    await settled(store.put(list, key));
    return { key, ...list };
  }

  return {
    async readCollection(store) {
      const stored = await settled<unknown>(store.get(COLLECTION_KEY));
      const key = listKeyOf(stored);
      if (key === undefined) return stored;
      if (known?.key !== key) remember(key, await readItems(store, key));
      return { ...(stored as StoredCollection), items: known?.items };
    },

    async writeCollection(store, collection) {
      const { items } = collection;
      const before = await findList(store, listKeyOf(await settled(store.get(COLLECTION_KEY))));
      const list = (await findList(store, keys.get(items))) ?? (await writeList(store, items, before));
      if (before && before.key !== list.key) removeList(store, before, list);
      await settled(store.put({ ...collection, items: { recordList: list.key } }, COLLECTION_KEY));
      // Should the transaction fail, the stored list is another one and is read anew.
      remember(list.key, items);
    },

    async writeWhole(store, collection) {
      const before = await findList(store, listKeyOf(await settled(store.get(COLLECTION_KEY))));
      if (before) removeList(store, before);
      await settled(store.put(collection, COLLECTION_KEY));
    },

    async holdsCollection(store, { items, ...fields }) {
      const stored = await settled<unknown>(store.get(COLLECTION_KEY));
      const list = await findList(store, listKeyOf(stored));
      if (!list || !sameValue({ ...(stored as object), items }, { ...fields, items })) return false;
      const records = new Map(items.map((record) => [record.id, record]));
      let same = sameValue(list.ids, [...records.keys()]);
      let count = 0;
      await readBlocks(store, blockKeysOf(list), (block = []) => {
        count += block.length;
        same &&= block.every((record) => sameValue(record, records.get(record.id)));
      });
      return same && count === items.length;
    },

    async keepRecords(store) {
      const stored = await settled<unknown>(store.get(COLLECTION_KEY));
      const list = await findList(store, listKeyOf(stored));
      if (!list) return (stored as StoredCollection | undefined)?.items;
      const { key, ...rest } = list;
      const keptAt = Date.now();
      await settled(store.put({ ...rest, kept: true, keptAt } satisfies RecordList, key));
      return { recordList: key } satisfies RecordsReference;
    },

    async readRecords(store, reference) {
      if (!isReference(reference)) return reference;
      const items = await readItems(store, reference.recordList);
      keys.set(items, reference.recordList);
      return items;
    },

    async readRemains(store, document) {
      const key = listKeyOf(document);
      if (key === undefined) {
        const records = isPlainRecord(document) ? document.items : undefined;
        return Array.isArray(records) ? { records, isWhole: true } : { records: [], isWhole: false };
      }
      const list = await findList(store, key);
      // Only the list tells the order of the records, and which blocks belong to copies alone.
      const blocks = list ? blockKeysOf(list) : await findAllBlocks(store);
      const records = new Map<string, MediaRecord>();
      await readBlocks(store, blocks, (block = []) => {
        for (const record of block) records.set(record.id, record);
      });
      const ids = list?.ids ?? [...records.keys()];
      const found = ids.flatMap((id) => records.get(id) ?? []);
      return { records: found, isWhole: list !== undefined && found.length === ids.length };
    },
  };
}

function listKeyOf(stored: unknown): string | undefined {
  return isPlainRecord(stored) && isReference(stored.items) ? stored.items.recordList : undefined;
}

function isReference(value: unknown): value is RecordsReference {
  return isPlainRecord(value) && typeof value.recordList === "string";
}

/** Nothing when there is none, and when its file is lost; no transaction that meets such a value can write. */
async function readValue(store: IDBObjectStore, key: string): Promise<unknown> {
  return settled<unknown>(store.get(key)).catch(() => undefined);
}

async function findList(store: IDBObjectStore, key: string | undefined): Promise<KeyedList | undefined> {
  const list = key === undefined ? undefined : await readValue(store, key);
  return key === undefined || !isPlainRecord(list) ? undefined : { key, ...(list as unknown as RecordList) };
}

function removeList(store: IDBObjectStore, { key, blocks, kept }: KeyedList, after?: RecordList): void {
  if (kept) return;
  store.delete(key);
  for (const [number, block] of blocks) {
    if (!block.kept && after?.blocks.get(number)?.key !== block.key) store.delete(block.key);
  }
}

async function readItems(store: IDBObjectStore, key: string): Promise<MediaRecord[]> {
  const list = (await findList(store, key)) ?? refuse();
  const records = new Map<string, MediaRecord>();
  await readBlocks(store, blockKeysOf(list), (block) => {
    for (const record of block ?? refuse()) records.set(record.id, record);
  });
  return list.ids.map((id) => records.get(id) ?? refuse());
}

/**
 * All blocks there are, for the collection whose list is lost. Of a record that lies in several the last one counts, so
 * those of the copies come in the order of their times, and then what was written since.
 */
async function findAllBlocks(store: IDBObjectStore): Promise<string[]> {
  const times = new Map<string, number>();
  for (const listKey of await findKeys(store, LIST_PREFIX)) {
    const copy = await findList(store, listKey);
    for (const key of copy ? blockKeysOf(copy) : []) {
      times.set(key, Math.max(times.get(key) ?? 0, copy?.keptAt ?? 0));
    }
  }
  const timeOf = (key: string) => times.get(key) ?? Number.MAX_SAFE_INTEGER;
  return (await findKeys(store, BLOCK_PREFIX)).sort((a, b) => timeOf(a) - timeOf(b));
}

function blockKeysOf({ blocks }: RecordList): string[] {
  return [...blocks.values()].map(({ key }) => key);
}

async function readBlocks(
  store: IDBObjectStore,
  keys: readonly string[],
  take: (records: MediaRecord[] | undefined) => void,
): Promise<void> {
  await readEach(store, keys, (block) => take(Array.isArray(block) ? block : undefined));
}

/** Rather none at all than a collection with gaps, which the next save would make final. */
function refuse(): never {
  throw new Error("Ein Teil der gespeicherten Sammlung ist nicht mehr lesbar.");
}

function blocksOf(items: readonly MediaRecord[]): Map<number, Map<string, MediaRecord>> {
  const blocks = new Map<number, Map<string, MediaRecord>>();
  for (const record of items) {
    const number = blockOf(record.id);
    const block = blocks.get(number);
    if (block) block.set(record.id, record);
    else blocks.set(number, new Map([[record.id, record]]));
  }
  return blocks;
}

function blockOf(id: string): number {
  let sum = 0;
  for (let index = 0; index < id.length; index += 1) sum = (sum * 31 + id.charCodeAt(index)) % BLOCKS;
  return sum;
}

function holdsSameRecords(before: BlockRecords | undefined, after: BlockRecords): boolean {
  return (
    before?.size === after.size && [...after.values()].every((record) => before.get(record.id) === record)
  );
}
