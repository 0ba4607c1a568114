/**
 * Computers that share one collection through a folder each, a carrier that brings files from one folder to the others
 * whenever it likes, and a phone. It also remembers which value a person replaced knowingly, so that it can tell an edit
 * that was decided against from one that vanished.
 */
import { expect } from "vitest";
import { createRecord, type MediaRecord } from "../../records/record";
import { canonicalJson } from "../../shared/json";
import { knownIn, type Place } from "../sync-bases";
import { changeIdFor } from "../sync-clocks";
import { type CombinedSync, combineSyncFiles } from "../sync-combine";
import { pickSyncedFields } from "../sync-fields";
import { buildSyncFile } from "../sync-file";
import {
  mergeSyncSnapshots,
  type PublishedRecords,
  publishedRecords,
  recordLocalChanges,
  type SyncChoices,
  type SyncConflict,
  type SyncSource,
} from "../sync-merge";
import { createSyncReader } from "../sync-reader";
import { diffSnapshots, emptySyncSnapshot, type KlangfachSync, snapshotItems } from "../sync-snapshot";

const SCOPE = "Klangfach-KF";
const FIELDS = ["title", "year"] as const;
type Field = (typeof FIELDS)[number];

interface SyncedFile {
  text: string;
  /** The deletions that it knows, by media id. */
  deletions: Deletions;
}
type Deletions = ReadonlyMap<string, ReadonlySet<string>>;

/** What lies in the program's own folder, and so can be copied and brought back. */
interface ProgramData {
  items: readonly MediaRecord[];
  /** The state that was last agreed on with each folder, and with the phone. */
  bases: ReadonlyMap<string, KlangfachSync>;
  deletions: Deletions;
}

interface Device extends ProgramData {
  deviceId: string;
  /** Counts all its changes under its own id, and apart in each place: an earlier version, or the phone. */
  isEarlier: boolean;
  /** Where its shared folder lies; another one has no base yet. */
  folder: string;
}

export interface Computer extends Device {
  files: Map<string, SyncedFile>;
  backup: readonly MediaRecord[];
  savedData: ProgramData;
  read: ReturnType<typeof createSyncReader>;
}

const PHONE = "phone";

/** `unanswered`: the file was written, but nobody told the program. `killed`: it ended before it could note it. */
type Outcome = "done" | "failed" | "unanswered" | "killed";
export type Answer = (conflict: SyncConflict) => "local" | "remote";

interface Look extends CombinedSync {
  published: PublishedRecords;
  base: KlangfachSync;
  local: KlangfachSync;
}

export function createSyncWorld(count: number) {
  let number = 0;
  const next = (name: string) => `${name}${++number}`;
  /** By value: those that somebody who saw them replaced with it. */
  const replaced = new Map<string, Set<string>>();
  const overruledDeletions = new Set<string>();
  const published = new Set<string>();

  const items = ["m1", "m2", "m3"].map(createMedium);
  const computers = Array.from({ length: count }, (_, index) => createComputer(index, items));
  /** Its data never go back. */
  const phone: Device = {
    deviceId: idOf(9),
    items: [],
    bases: new Map(),
    deletions: new Map(),
    isEarlier: true,
    folder: "",
  };

  function note(value: string, others: Iterable<string>): void {
    replaced.set(value, new Set([...(replaced.get(value) ?? []), ...others]));
  }

  function edit(computer: Device, id: string, field: Field): void {
    computer.items = computer.items.map((medium) => {
      if (medium.id !== id) return medium;
      const value = next(field);
      note(value, [medium[field]]);
      return { ...medium, [field]: value };
    });
  }

  /** Books need no place and everything else does, so two sound changes can make an impossible medium. */
  function rebuild(computer: Computer, id: string, share: number): void {
    computer.items = computer.items.map((medium) => {
      if (medium.id !== id) return medium;
      if (medium.kind !== "Buch") return { ...medium, kind: "Buch" };
      return share % 2 === 0
        ? { ...medium, shelf: "" }
        : { ...medium, kind: "MC", shelf: medium.shelf || "2" };
    });
  }

  function remove(computer: Device, id: string): void {
    const medium = computer.items.find((item) => item.id === id);
    if (!medium) return;
    const deletion = next("deletion");
    note(deletion, valuesOf(medium));
    // The others hear only of what this device shared with them before.
    const isShared = (["folder", "phone"] as const).some(
      (place) => knownBy(computer, place).records[id]?.deleted === false,
    );
    if (!isShared) overruledDeletions.add(deletion);
    computer.items = computer.items.filter((item) => item !== medium);
    computer.deletions = join(computer.deletions, new Map([[id, new Set([deletion])]]));
  }

  /** The program's own restore, which a person chose. */
  function restoreBackup(computer: Computer): void {
    const { backup } = computer;
    for (const { id } of computer.items) {
      if (!backup.some((medium) => medium.id === id)) remove(computer, id);
    }
    for (const medium of backup) {
      const current = computer.items.find(({ id }) => id === medium.id);
      const deletions = computer.deletions.get(medium.id) ?? [];
      for (const field of FIELDS) note(medium[field], current ? [current[field]] : deletions);
      if (!current) for (const deletion of deletions) overruledDeletions.add(deletion);
    }
    computer.items = backup;
  }

  function saveData(computer: Computer): void {
    const { items, bases, deletions } = computer;
    computer.savedData = { items, bases, deletions };
  }

  /** Files that arrived before may arrive again under another name. */
  function carry(to: Computer, share: number): void {
    let place = 0;
    for (const from of computers) {
      for (const [name, file] of from.files) {
        place += 1;
        if (to.files.has(name) || (place * 7 + share) % 3 === 0) continue;
        to.files.set(name, file);
        if (share % 5 === 0) to.files.set(next(`${name}-again-`), file);
      }
    }
  }

  /** The folder was set up anew, and what others have comes back bit by bit. */
  function emptyFolder(computer: Computer): void {
    const others = computers.filter((other) => other !== computer);
    for (const name of computer.files.keys()) {
      if (others.some(({ files }) => files.has(name))) computer.files.delete(name);
    }
  }

  async function readFiles({ files, read }: Computer): Promise<SyncSource[]> {
    const names = [...files.keys()].sort();
    return Promise.all(
      names.map(async (name) => ({
        name,
        snapshot: await read((files.get(name) as SyncedFile).text, SCOPE),
      })),
    );
  }

  function look(
    device: Device,
    place: Place,
    sources: readonly SyncSource[],
    choices: SyncChoices = {},
  ): Look {
    const published = publishedRecords(sources);
    const deviceId = device.isEarlier ? device.deviceId : changeIdFor(device.deviceId);
    const base = knownBy(device, place, deviceId);
    const local = recordLocalChanges(base, device.items, deviceId, published);
    return { published, base, local, ...combineSyncFiles({ published, local, choices, deviceId }) };
  }

  /** An answer may raise further questions, so they are asked until none is left. */
  function lookAndAnswer(
    device: Device,
    place: Place,
    sources: readonly SyncSource[],
    deletions: Deletions,
    answer: Answer,
  ): Look {
    let choices: SyncChoices = {};
    for (;;) {
      const seen = look(device, place, sources, choices);
      const open = seen.conflicts.filter(({ key }) => !(key in choices));
      if (open.length === 0) {
        for (const conflict of seen.conflicts) noteAnswer(conflict, choices, deletions);
        checkOwnChanges(seen);
        return seen;
      }
      choices = { ...choices, ...Object.fromEntries(open.map((one) => [one.key, answer(one)])) };
    }
  }

  function notePublished(snapshot: KlangfachSync, deletions: Deletions): Deletions {
    const gone = new Map([...deletions].filter(([id]) => snapshot.records[id]?.deleted));
    for (const medium of snapshotItems(snapshot)) for (const value of valuesOf(medium)) published.add(value);
    for (const values of gone.values()) for (const value of values) published.add(value);
    return gone;
  }

  /** Takes what the other side hands over, or only says what is new here. */
  function take(to: Device, answer: Answer, from?: { snapshot: KlangfachSync; deletions: Deletions }) {
    const sources = from ? [{ name: "other", snapshot: from.snapshot }] : [];
    const deletions = from ? join(to.deletions, from.deletions) : to.deletions;
    const { snapshot, local } = lookAndAnswer(to, PHONE, sources, deletions, answer);
    // One number never stands for two changes, or the other side refuses them.
    if (from) mergeSyncSnapshots(local, from.snapshot);
    if (from) notePublished(from.snapshot, from.deletions);
    const bases = new Map([...to.bases, [PHONE, snapshot]]);
    Object.assign(to, { items: snapshotItems(snapshot), deletions, bases });
    return { snapshot, deletions };
  }

  /** Each side may end before it could note what it handed over, or miss what the other made of it. */
  function exchange(computer: Computer, answer: Answer, share: number): void {
    const { bases } = computer;
    const offered = take(computer, answer);
    // Earlier versions then used their numbers again.
    if (share % 7 === 0 && !computer.isEarlier) computer.bases = bases;
    if (share % 2 === 0 || phone.bases.size === 0) take(phone, answer, offered);
    const result = take(computer, answer, take(phone, answer));
    if (share % 3 !== 0) take(phone, answer, result);
  }

  async function sync(computer: Computer, answer: Answer, outcome: Outcome): Promise<void> {
    if (outcome === "failed") return;
    const deletions = [...computer.files.values()].reduce(
      (all, file) => join(all, file.deletions),
      computer.deletions,
    );
    const files = await readFiles(computer);
    const { snapshot } = lookAndAnswer(computer, "folder", files, deletions, answer);
    const gone = notePublished(snapshot, deletions);
    const text = await buildSyncFile(snapshot, SCOPE);
    computer.files.set(next(`kf-sync-${String(number).padStart(5, "0")}-`), { text, deletions: gone });
    if (outcome === "unanswered") return;
    computer.items = snapshotItems(snapshot);
    computer.deletions = deletions;
    if (outcome === "killed") return;
    computer.bases = new Map([...computer.bases, [computer.folder, snapshot]]);
    await expectNothingNew(computer);
  }

  function noteAnswer(
    { key, id, field, local, remote, deletion }: SyncConflict,
    choices: SyncChoices,
    deletions: Deletions,
  ): void {
    const [chosen, other] = choices[key] === "remote" ? [remote, local] : [local, remote];
    if (!deletion) {
      if (field !== "") note(String(chosen), [String(other)]);
      else for (const value of valuesOf(chosen as MediaRecord)) note(value, valuesOf(other as MediaRecord));
      return;
    }
    const known = deletions.get(id) ?? new Set<string>();
    if (chosen === null) {
      for (const value of known) note(value, valuesOf(other as MediaRecord));
    } else {
      for (const value of valuesOf(chosen as MediaRecord)) note(value, known);
      for (const value of known) overruledDeletions.add(value);
    }
  }

  /** What changed here since the last time stays, or was asked about. */
  function checkOwnChanges({ published, base, local, snapshot, conflicts }: Look): void {
    const changed = diffSnapshots(base, local);
    const isKnown = ({ id }: MediaRecord) =>
      published.get(id)?.some(({ record }) => record === local.records[id]) === true;
    const asked = (id: string, field: string) =>
      conflicts.some((conflict) => conflict.id === id && ["", field].includes(conflict.field));
    const results = new Map(snapshotItems(snapshot).map((medium) => [medium.id, medium]));
    const before = new Map(snapshotItems(base).map((medium) => [medium.id, medium]));
    for (const medium of [...changed.added, ...changed.edited]) {
      if (isKnown(medium)) continue;
      for (const field of FIELDS) {
        if (medium[field] === before.get(medium.id)?.[field] || asked(medium.id, field)) continue;
        expect(results.get(medium.id)?.[field]).toBe(medium[field]);
      }
    }
    for (const medium of changed.deleted) {
      if (!isKnown(medium) && !asked(medium.id, "")) expect(results.has(medium.id)).toBe(false);
    }
  }

  async function expectNothingNew(computer: Computer): Promise<void> {
    const { conflicts, local, files, snapshot } = look(computer, "folder", await readFiles(computer));
    const none = { added: [], edited: [], deleted: [] };
    expect(conflicts).toEqual([]);
    expect(diffSnapshots(local, snapshot)).toEqual(none);
    expect(diffSnapshots(files, snapshot)).toEqual(none);
  }

  /** Lets everything arrive everywhere, and every computer sync until there is nothing left to say. */
  async function settle(answer: Answer): Promise<void> {
    const all = new Map<string, SyncedFile>();
    for (let round = 0; round < 3; round += 1) {
      for (const computer of computers) {
        for (const { files } of computers) for (const [name, file] of files) all.set(name, file);
        computer.files = new Map(all);
        await sync(computer, answer, "done");
      }
    }
  }

  /** Each computer syncs and exchanges with the phone once, in an order that the share gives. */
  async function goRound(answer: Answer, share: number): Promise<void> {
    for (const [index, computer] of computers.entries()) {
      const isPhoneFirst = (share >> index) % 2 === 1;
      if (isPhoneFirst) exchange(computer, answer, 1);
      for (const { files } of computers) for (const [name, file] of files) computer.files.set(name, file);
      await sync(computer, answer, "done");
      if (!isPhoneFirst) exchange(computer, answer, 1);
    }
  }

  /** What all hold, with what they know of its changes. */
  const knowledge = () =>
    canonicalJson([
      phone.bases.get(PHONE) ?? null,
      ...computers.map(({ bases, folder }) => [bases.get(folder), bases.get(PHONE) ?? null]),
    ]);

  async function checkEnd(): Promise<void> {
    checkAgreement(computers);
    for (const computer of computers) await expectNothingNew(computer);
  }

  /** All hold the same in the end, and know of everything that any of them ever published. */
  function checkAgreement(devices: readonly Device[]): void {
    const contents = devices.map(({ items }) => contentOf(items));
    for (const content of contents) expect(content).toEqual(contents[0]);

    const left = new Map(devices[0]?.items.map((medium) => [medium.id, medium]));
    const accounted = new Set<string>();
    const account = (value: string) => {
      if (accounted.has(value)) return;
      accounted.add(value);
      for (const other of replaced.get(value) ?? []) account(other);
    };
    for (const medium of left.values()) for (const value of valuesOf(medium)) account(value);
    for (const { deletions } of devices) {
      for (const [id, values] of deletions) if (!left.has(id)) for (const value of values) account(value);
    }
    for (const value of overruledDeletions) account(value);
    expect([...published].filter((value) => !accounted.has(value))).toEqual([]);
  }

  return {
    computers,
    edit,
    rebuild,
    remove,
    restoreBackup,
    saveData,
    carry,
    emptyFolder,
    phone,
    exchange,
    sync,
    settle,
    goRound,
    knowledge,
    checkEnd,
    checkAgreement,
    next,
  };
}

export type SyncWorld = ReturnType<typeof createSyncWorld>;

function createMedium(id: string): MediaRecord {
  return {
    ...createRecord(),
    id,
    artist: "Bo",
    shelf: "1",
    position: id,
    title: `${id}-title`,
    year: `${id}-year`,
  };
}

function createComputer(index: number, items: readonly MediaRecord[]): Computer {
  const data: ProgramData = { items, bases: new Map(), deletions: new Map() };
  return {
    ...data,
    deviceId: idOf(index),
    isEarlier: false,
    folder: "first",
    files: new Map(),
    backup: items,
    savedData: data,
    read: createSyncReader(),
  };
}

const idOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`;

function knownBy({ bases, folder, isEarlier, deviceId }: Device, place: Place, changeId = deviceId) {
  const baseOf = (name: string) => bases.get(name) ?? emptySyncSnapshot();
  const known = { folder: baseOf(folder), phone: baseOf(PHONE) };
  return isEarlier ? known[place] : knownIn(place, known, changeId);
}

const valuesOf = (medium: MediaRecord) => FIELDS.map((field) => medium[field]);

function join(one: Deletions, other: Deletions): Deletions {
  const ids = new Set([...one.keys(), ...other.keys()]);
  return new Map([...ids].map((id) => [id, new Set([...(one.get(id) ?? []), ...(other.get(id) ?? [])])]));
}

function contentOf(items: readonly MediaRecord[]): string[] {
  return items.map((medium) => canonicalJson(pickSyncedFields(medium))).sort();
}
