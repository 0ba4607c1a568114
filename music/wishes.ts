/** Counts how often each recording was wished for. */
import { join } from "node:path";
import { atomicWrite } from "../host/files/atomic-write";
import { createSerialQueue } from "../shared/async";
import { dataNames } from "../shared/data-names";
import { CodedError, errorCode } from "../shared/errors";
import { isPlainRecord } from "../shared/json";
import type { MusicAnswer, MusicRecord1500, RecordWish120 } from "../shared/music";
import { readJson, removeUnfinishedWrites, temporaryName } from "./catalogue/documents";
import type { MusicFields } from "./library";

export interface MusicWishes {
  request(input: MusicFields): Promise<MusicAnswer<"wishes120">>;
  /** The recordings that were wished for, by the ids that they had then; none while the file can't be read. */
  recordIds(): Promise<string[]>;
  /** Settles when every accepted request is served. */
  close(): Promise<void>;
}

interface MusicWishesOptions {
  dataPath: string;
  findRecord: (id: string) => Pick<MusicRecord1500, "title" | "artist"> | undefined;
  canonical: (id: string) => string;
  now?: () => number;
}

interface WishFile {
  format: 1;
  entries: RecordWish120[];
  /** The last counted clicks, so that one that is sent again doesn't count again. */
  recent: { click: string; id: string }[];
}

const PAGE = 40;
const MOST_RECENT = 1024;
const CLICK = /^[0-9a-f-]{36}$/i;

export function createMusicWishes120({
  dataPath,
  findRecord,
  canonical,
  now = Date.now,
}: MusicWishesOptions): MusicWishes {
  const file = join(dataPath, dataNames.musicWishes);
  const queue = createSerialQueue();
  let state: WishFile | undefined;

  async function load(): Promise<WishFile> {
    await removeUnfinishedWrites(file);
    try {
      const stored = await readJson(file);
      if (!isWishFile(stored)) {
        throw new CodedError("invalid_wishes", "Ungültige Datei mit Plattenwünschen.");
      }
      return stored;
    } catch (error) {
      if (errorCode(error) !== "ENOENT") throw error;
      return { format: 1, entries: [], recent: [] };
    }
  }

  /** One entry for each recording, whatever ids its wishes came under. */
  function merge(entries: readonly RecordWish120[]): Map<string, RecordWish120> {
    const merged = new Map<string, RecordWish120>();
    for (const entry of entries) {
      const id = canonical(entry.id);
      const first = merged.get(id);
      const record = findRecord(id);
      merged.set(id, {
        id,
        count: (first?.count ?? 0) + entry.count,
        title: record?.title || (first ?? entry).title,
        artist: record?.artist || (first ?? entry).artist,
        updatedAt: Math.max(first?.updatedAt ?? 0, entry.updatedAt),
      });
    }
    return merged;
  }

  async function add(current: WishFile, { operation, id: given, click }: MusicFields) {
    if (operation !== "add" || typeof given !== "string" || typeof click !== "string" || !CLICK.test(click)) {
      throw new CodedError("invalid_wish", "Ungültiger Plattenwunsch.");
    }
    const id = canonical(given);
    const record = findRecord(id);
    if (!record) throw new CodedError("not_found", "Titel nicht gefunden.");
    const entries = merge(current.entries);
    const count = entries.get(id)?.count ?? 0;
    if (current.recent.some((earlier) => earlier.click === click)) return { id, count };

    entries.set(id, {
      id,
      count: count + 1,
      title: record.title ?? "",
      artist: record.artist ?? "",
      updatedAt: now(),
    });
    const next: WishFile = {
      format: 1,
      entries: [...entries.values()],
      recent: [...current.recent, { click, id }].slice(-MOST_RECENT),
    };
    await atomicWrite(file, JSON.stringify(next), { temporary: temporaryName(file) });
    state = next;
    return { id, count: count + 1 };
  }

  return {
    request: (input) =>
      queue.run(async () => {
        state ??= await load();
        if (input.operation !== "list") return add(state, input);
        const ranked = [...merge(state.entries).values()].sort(
          (a, b) => b.count - a.count || b.updatedAt - a.updatedAt || a.id.localeCompare(b.id),
        );
        const offset = Math.max(0, Math.trunc(Number(input.offset)) || 0);
        return { entries: ranked.slice(offset, offset + PAGE), total: ranked.length };
      }),
    recordIds: () =>
      queue.run(async () => {
        state ??= await load().catch(() => undefined);
        return (state?.entries ?? []).map(({ id }) => id);
      }),
    close: queue.settled,
  };
}

function isWishFile(value: unknown): value is WishFile {
  return (
    isPlainRecord(value) && value.format === 1 && Array.isArray(value.entries) && Array.isArray(value.recent)
  );
}
