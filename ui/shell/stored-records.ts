/**
 * How the collection's records lie in the object database: in blocks that are written once and never changed. A save
 * writes the blocks whose records changed, and a copy of the whole collection is nothing but the list of its blocks.
 */
import { isPlainRecord, sameValue } from "../../shared/json";
import type { MediaRecord } from "../collection/rules/record";
import type { StoredCollection } from "./page-store";
import { settled } from "./storage";

export const COLLECTION_KEY = "collection";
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
}

interface Block {
  key: string;
  /** A kept list holds it too. */
  kept: boolean;
}

/** The records of a block, by their id. */
type BlockRecords = ReadonlyMap<string, MediaRecord>;

export interface StoredRecords {
  /** Records that didn't change since the last call are the same objects. They must not be changed. */
  readCollection(store: IDBObjectStore): Promise<unknown>;
  writeCollection(store: IDBObjectStore, collection: StoredCollection): Promise<void>;
  /** Whether the database gives back exactly this collection. */
  holdsCollection(store: IDBObjectStore, collection: StoredCollection): Promise<boolean>;
  /** Keeps the collection's records for good, and gives what stands for them in a copy. */
  keepRecords(store: IDBObjectStore): Promise<unknown>;
  /** The records of a copy. */
  readRecords(store: IDBObjectStore, reference: unknown): Promise<unknown>;
}

export function createStoredRecords(): StoredRecords {
  let known:
    | { key: string; items: readonly MediaRecord[]; blocks: ReadonlyMap<number, BlockRecords> }
    | undefined;

  async function readCollection(store: IDBObjectStore): Promise<unknown> {
    const stored = await settled<unknown>(store.get(COLLECTION_KEY));
    const key = listKeyOf(stored);
    if (key === undefined) return stored;
    if (known?.key !== key) {
      const items = await readItems(store, key);
      known = { key, items, blocks: blocksOf(items) };
    }
    return { ...(stored as StoredCollection), items: known.items };
  }

  async function writeCollection(store: IDBObjectStore, collection: StoredCollection): Promise<void> {
    const { items } = collection;
    const before = listKeyOf(await settled<unknown>(store.get(COLLECTION_KEY)));
    if (before === undefined || known?.key !== before || known.items !== items) {
      const blocks = blocksOf(items);
      const key = await replaceList(store, before, items, blocks);
      // Should the transaction fail, the stored list is another one and is read anew.
      known = { key, items, blocks };
    }
    await settled(store.put({ ...collection, items: { recordList: known.key } }, COLLECTION_KEY));
  }

  async function replaceList(
    store: IDBObjectStore,
    before: string | undefined,
    items: readonly MediaRecord[],
    records: ReadonlyMap<number, BlockRecords>,
  ): Promise<string> {
    const former =
      before === undefined ? undefined : await settled<RecordList | undefined>(store.get(before));
    const knownBlocks = known?.key === before ? known?.blocks : undefined;
    const blocks = new Map<number, Block>();
    for (const [number, block] of records) {
      const same = former?.blocks.get(number);
      if (former && same && holdsSameRecords(knownBlocks?.get(number), block)) {
        blocks.set(number, { key: same.key, kept: same.kept || former.kept });
      } else {
        const key = `record-block:${crypto.randomUUID()}`;
        // One after the other, so that the page can draw in between.
        await settled(store.put([...block.values()], key));
        blocks.set(number, { key, kept: false });
      }
    }
    if (before !== undefined && former && !former.kept) {
      store.delete(before);
      for (const [number, { key, kept }] of former.blocks) {
        if (!kept && blocks.get(number)?.key !== key) store.delete(key);
      }
    }
    const list: RecordList = { ids: items.map(({ id }) => id), blocks, kept: false };
    const key = `record-list:${crypto.randomUUID()}`;
    await settled(store.put(list, key));
    return key;
  }

  return {
    readCollection,
    writeCollection,

    async holdsCollection(store, { items, ...fields }) {
      const stored = await settled<unknown>(store.get(COLLECTION_KEY));
      const key = listKeyOf(stored);
      if (
        key === undefined ||
        !sameValue({ ...(stored as object), items: null }, { ...fields, items: null })
      ) {
        return false;
      }
      const list = await readList(store, key);
      const records = new Map(items.map((record) => [record.id, record]));
      let same = sameValue(list.ids, [...records.keys()]);
      let count = 0;
      await readBlocks(store, list, (record) => {
        count += 1;
        same &&= sameValue(record, records.get(record.id));
      });
      return same && count === items.length;
    },

    async keepRecords(store) {
      const stored = await settled<unknown>(store.get(COLLECTION_KEY));
      const key = listKeyOf(stored);
      if (key === undefined) return (stored as StoredCollection | undefined)?.items;
      const list = await readList(store, key);
      await settled(store.put({ ...list, kept: true } satisfies RecordList, key));
      return { recordList: key } satisfies RecordsReference;
    },

    readRecords: async (store, reference) =>
      isReference(reference) ? readItems(store, reference.recordList) : reference,
  };
}

function listKeyOf(stored: unknown): string | undefined {
  return isPlainRecord(stored) && isReference(stored.items) ? stored.items.recordList : undefined;
}

function isReference(value: unknown): value is RecordsReference {
  return isPlainRecord(value) && typeof value.recordList === "string";
}

async function readItems(store: IDBObjectStore, key: string): Promise<MediaRecord[]> {
  const list = await readList(store, key);
  const records = new Map<string, MediaRecord>();
  await readBlocks(store, list, (record) => records.set(record.id, record));
  return list.ids.map((id) => records.get(id) ?? refuse());
}

async function readList(store: IDBObjectStore, key: string): Promise<RecordList> {
  return (await settled<RecordList | undefined>(store.get(key))) ?? refuse();
}

/** Each block arrives by itself, so that the page can draw in between. */
async function readBlocks(
  store: IDBObjectStore,
  { blocks }: RecordList,
  take: (record: MediaRecord) => void,
): Promise<void> {
  const readBlock = async ({ key }: Block) => {
    for (const record of (await settled<MediaRecord[] | undefined>(store.get(key))) ?? refuse()) take(record);
  };
  await Promise.all(Array.from(blocks.values(), readBlock));
}

/** Rather none at all than a collection with gaps, which the next save would make final. */
function refuse(): never {
  throw new Error("Ungültiger Datenbestand");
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
