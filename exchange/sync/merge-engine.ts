/**
 * Merges the collection with what others published. It runs beside the page: it reads the collection from the database
 * itself, and tells the page only what changes.
 */

import { validateBackup } from "../../documents/backup-document";
import type { MediumLine } from "../../documents/medium-line";
import { knownIn, type Place } from "../../documents/sync-bases";
import { changeIdFor } from "../../documents/sync-clocks";
import { type CombinedSync, combineSyncFiles } from "../../documents/sync-combine";
import { buildSyncFile, sha256Hex } from "../../documents/sync-file";
import {
  choiceOf,
  type PublishedRecords,
  publishedRecords,
  recordLocalChanges,
  type SyncChoices,
} from "../../documents/sync-merge";
import { createSyncReader } from "../../documents/sync-reader";
import { checkRoom } from "../../documents/sync-room";
import {
  type CollectionDifferences,
  diffSnapshots,
  emptySyncSnapshot,
  type KlangfachSync,
  mediumOf,
  recordIn,
  validateSyncSnapshot,
} from "../../documents/sync-snapshot";
import type { MediaRecord } from "../../records/record";
import { CodedError } from "../../shared/errors";
import { isLongText, joinText, type LongText } from "../../shared/long-text";
import { baseKeyOf } from "../../ui/shell/store/collection-transactions";
import type { StateDatabase } from "../../ui/shell/store/state-database";
import {
  collectionRevisionState,
  currentRecords,
  readCollection,
  readRevision,
} from "../../ui/shell/store/stored-collection";
import { CURRENT_JOURNAL } from "../../ui/shell/store/transaction-journal";
import type { Changes, PreviewConflict } from "./contract";

export interface MergeSource {
  name: string;
  sha256: string;
}

/** Other devices take part in the collection here. */
export interface SharedPlace {
  /** Names the state that the last exchange there left. */
  baseKey: string;
  /** The name of the collection that its files belong to. */
  scope: string;
}

export interface MergeRequest {
  /** In the order of their names. Each was taken before. */
  files: readonly MergeSource[];
  place: Place;
  /** All where this computer may have learnt of changes. */
  places: Readonly<Record<Place, SharedPlace>>;
  deviceId: string;
  choices: SyncChoices;
}

export interface MergePreview {
  /** Of the collection that was merged. */
  revision: number;
  conflicts: PreviewConflict[];
  counts: Changes;
  localChanges: Changes;
  cloudChanges: Changes;
}

export interface MergedCollection {
  revision: number;
  /** New and changed media. */
  changed: MediaRecord[];
  deleted: string[];
  /** The whole result for other computers, and what the next sync starts from. */
  file: LongText;
}

interface MergeEngine {
  /** The digests of files that still have to be taken. */
  missing(digests: readonly string[]): string[];
  /** Gives its digest, which is worked out unless it is known. */
  takeFile(text: string, scope: string, sha256?: string): Promise<string>;
  /** Takes a backup as if another computer had published its media. Gives its digest. */
  takeBackup(text: string): Promise<string>;
  preview(request: MergeRequest): Promise<MergePreview>;
  merge(request: MergeRequest): Promise<MergedCollection>;
}

interface StoredState {
  /** Changes with everything else here. */
  stamp: string;
  revision: number;
  items: readonly MediaRecord[];
  bases: Readonly<Record<Place, KlangfachSync>>;
}

interface LocalChanges {
  state: StoredState;
  place: Place;
  published: PublishedRecords;
  /** Who made them, as others see it. No result that leaves has the same as another. */
  changeId: string;
  snapshot: KlangfachSync;
}

interface Merged extends CombinedSync {
  revision: number;
  base: KlangfachSync;
  local: KlangfachSync;
}

export function createMergeEngine(state: StateDatabase): MergeEngine {
  const readFile = createSyncReader();
  const taken = new Map<string, KlangfachSync>();
  let stored: StoredState | undefined;
  let published: { files: string; records: PublishedRecords } | undefined;
  let local: LocalChanges | undefined;

  async function readState(places: MergeRequest["places"]): Promise<StoredState> {
    const before = await state.read(async (entries) => ({
      revision: (await readRevision(entries)).revision,
      journal: (await entries.get(CURRENT_JOURNAL)) as { id?: string; phase?: string } | undefined,
    }));
    const stamp = JSON.stringify([places, before.revision, before.journal?.id, before.journal?.phase]);
    if (stored?.stamp === stamp) return stored;
    const { collection, folder, phone } = await state.read(async (entries) => {
      // A value that can't be read is as good as none.
      const baseOf = ({ baseKey }: SharedPlace) => entries.get(baseKeyOf(baseKey)).catch(() => undefined);
      return {
        collection: await readCollection(entries),
        folder: await baseOf(places.folder),
        phone: await baseOf(places.phone),
      };
    });
    const items = collection && currentRecords(collection);
    if (!items) throw new Error("Ungültiger Datenbestand");
    stored = {
      stamp,
      revision: collectionRevisionState(collection).revision,
      items,
      bases: {
        folder: await readBase(folder, places.folder.scope),
        phone: await readBase(phone, places.phone.scope),
      },
    };
    return stored;
  }

  /** It is stored as the text of its file, which takes a fraction of the time that its many small objects take. */
  async function readBase(base: unknown, scope: string): Promise<KlangfachSync> {
    if (base === undefined) return emptySyncSnapshot();
    try {
      return isLongText(base) ? await readFile(joinText(base), scope) : validateSyncSnapshot(base);
    } catch {
      // Damaged. Without one, everything is compared anew, which costs a few questions and loses nothing.
      return emptySyncSnapshot();
    }
  }

  function readPublished(files: readonly MergeSource[]): PublishedRecords {
    const key = JSON.stringify(files);
    if (published?.files === key) return published.records;
    const sources = files.map(({ name, sha256 }) => {
      const snapshot = taken.get(sha256);
      if (!snapshot) throw new CodedError("stale", "Cloud data changed. Load a new preview.");
      return { name, snapshot };
    });
    published = { files: key, records: publishedRecords(sources) };
    return published.records;
  }

  async function combine({ files, place, places, deviceId, choices }: MergeRequest): Promise<Merged> {
    const current = await readState(places);
    const records = readPublished(files);
    if (local?.state !== current || local.place !== place || local.published !== records) {
      const changeId = changeIdFor(deviceId);
      const known = knownIn(place, current.bases, changeId);
      const snapshot = recordLocalChanges(known, current.items, changeId, records);
      local = { state: current, place, published: records, changeId, snapshot };
    }
    const { changeId, snapshot: own } = local;
    const combined = combineSyncFiles({ published: records, local: own, choices, deviceId: changeId });
    if (files.length > 0) checkRoom(place, own, combined.snapshot);
    return { revision: current.revision, base: current.bases[place], local: own, ...combined };
  }

  return {
    missing: (digests) => digests.filter((digest) => !taken.has(digest)),

    async takeFile(text, scope, sha256) {
      // A file has a checksum of its own, and is never written again.
      const digest = sha256 ?? (await sha256Hex(text));
      const snapshot = await readFile(text, scope);
      checkRoom("folder", emptySyncSnapshot(), snapshot);
      taken.set(digest, snapshot);
      return digest;
    },

    async takeBackup(text) {
      const digest = await sha256Hex(text);
      const { albums } = validateBackup(JSON.parse(text.replace(/^\ufeff/, "")));
      taken.set(digest, recordLocalChanges(emptySyncSnapshot(), albums, crypto.randomUUID()));
      return digest;
    },

    async preview(request) {
      const { revision, base, local: own, files, snapshot, conflicts } = await combine(request);
      validateSyncSnapshot(snapshot);
      return {
        revision,
        conflicts: conflicts.map((conflict) => ({ ...conflict, title: titleIn(own, conflict.id) })),
        counts: linesOf(diffSnapshots(own, snapshot)),
        localChanges: linesOf(diffSnapshots(base, own)),
        cloudChanges: linesOf(diffSnapshots(files, snapshot)),
      };
    },

    async merge(request) {
      const { revision, local: own, snapshot, conflicts } = await combine(request);
      // What is made of the result may become the base of the next merge.
      stored = undefined;
      if (!conflicts.every(({ key }) => choiceOf(request.choices, key))) {
        throw new CodedError("conflict", "Choose every conflict before applying");
      }
      const { added, edited, deleted } = diffSnapshots(own, snapshot);
      return {
        revision,
        changed: [...added, ...edited],
        deleted: deleted.map(({ id }) => id),
        file: await buildSyncFile(snapshot, request.places[request.place].scope),
      };
    },
  };
}

function titleIn(snapshot: KlangfachSync, id: string): string {
  const record = recordIn(snapshot, id);
  return record && !record.deleted ? mediumOf(record).title : "";
}

function linesOf({ added, edited, deleted }: CollectionDifferences): Changes {
  return { added: added.map(shorten), edited: edited.map(shorten), deleted: deleted.map(shorten) };
}

function shorten({ id, kind, shelf, position, artist, title }: MediaRecord): MediumLine {
  return { id, kind, shelf, position, artist, title };
}
