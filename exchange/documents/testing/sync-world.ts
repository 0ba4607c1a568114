/**
 * Computers that share one collection through a folder each, and a carrier that brings files from one folder to the
 * others whenever it likes. It also remembers which value a person replaced knowingly, so that it can tell an edit that
 * was decided against from one that vanished.
 */
import { expect } from "vitest";
import { canonicalJson } from "../../../shared/json";
import { createRecord, type MediaRecord } from "../../../ui/collection/rules/record";
import { type CombinedSync, combineSyncFiles } from "../sync-combine";
import { pickSyncedFields } from "../sync-fields";
import { buildSyncFile } from "../sync-file";
import {
  type PublishedRecords,
  publishedRecords,
  recordLocalChanges,
  type SyncChoices,
  type SyncConflict,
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
  bases: ReadonlyMap<string, KlangfachSync>;
  deletions: Deletions;
}

export interface Computer extends ProgramData {
  deviceId: string;
  /** The place of the shared folder; another one has no base yet. */
  place: string;
  files: Map<string, SyncedFile>;
  backup: readonly MediaRecord[];
  savedData: ProgramData;
  read: ReturnType<typeof createSyncReader>;
}

/** `unanswered`: the file was written, but nobody told the program. `killed`: it ended before it could note it. */
export type Outcome = "done" | "failed" | "unanswered" | "killed";
export type Answer = (conflict: SyncConflict) => "local" | "remote";

interface Look extends CombinedSync {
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

  function note(value: string, others: Iterable<string>): void {
    replaced.set(value, new Set([...(replaced.get(value) ?? []), ...others]));
  }

  function edit(computer: Computer, id: string, field: Field): void {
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

  function remove(computer: Computer, id: string): void {
    const medium = computer.items.find((item) => item.id === id);
    if (!medium) return;
    const deletion = next("deletion");
    note(deletion, valuesOf(medium));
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

  async function look(computer: Computer, choices: SyncChoices = {}): Promise<Look> {
    const names = [...computer.files.keys()].sort();
    const sources = await Promise.all(
      names.map(async (name) => {
        const { text } = computer.files.get(name) as SyncedFile;
        return { name, snapshot: await computer.read(text, SCOPE) };
      }),
    );
    const known: PublishedRecords = publishedRecords(sources);
    const base = computer.bases.get(computer.place) ?? emptySyncSnapshot();
    const { deviceId } = computer;
    const local = recordLocalChanges(base, computer.items, deviceId, known);
    return { base, local, ...combineSyncFiles({ published: known, local, choices, deviceId }) };
  }

  /** An answer may raise further questions, so they are asked until none is left. */
  async function lookAndAnswer(computer: Computer, answer: Answer): Promise<[Look, SyncChoices]> {
    let choices: SyncChoices = {};
    for (;;) {
      const seen = await look(computer, choices);
      const open = seen.conflicts.filter(({ key }) => !(key in choices));
      if (open.length === 0) return [seen, choices];
      choices = { ...choices, ...Object.fromEntries(open.map((one) => [one.key, answer(one)])) };
    }
  }

  async function sync(computer: Computer, answer: Answer, outcome: Outcome): Promise<void> {
    const [seen, choices] = await lookAndAnswer(computer, answer);
    if (outcome === "failed") return;
    const deletions = [...computer.files.values()].reduce(
      (all, file) => join(all, file.deletions),
      computer.deletions,
    );
    for (const conflict of seen.conflicts) noteAnswer(conflict, choices, deletions);
    checkOwnChanges(seen);

    const { snapshot } = seen;
    const gone = new Map([...deletions].filter(([id]) => snapshot.records[id]?.deleted));
    const text = await buildSyncFile(snapshot, SCOPE);
    computer.files.set(next(`kf-sync-${String(number).padStart(5, "0")}-`), { text, deletions: gone });
    for (const medium of snapshotItems(snapshot)) for (const value of valuesOf(medium)) published.add(value);
    for (const values of gone.values()) for (const value of values) published.add(value);
    if (outcome === "unanswered") return;
    computer.items = snapshotItems(snapshot);
    computer.deletions = deletions;
    if (outcome === "killed") return;
    computer.bases = new Map([...computer.bases, [computer.place, snapshot]]);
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
  function checkOwnChanges({ base, local, snapshot, conflicts }: Look): void {
    const changed = diffSnapshots(base, local);
    const asked = (id: string, field: string) =>
      conflicts.some((conflict) => conflict.id === id && ["", field].includes(conflict.field));
    const results = new Map(snapshotItems(snapshot).map((medium) => [medium.id, medium]));
    const before = new Map(snapshotItems(base).map((medium) => [medium.id, medium]));
    for (const medium of [...changed.added, ...changed.edited]) {
      for (const field of FIELDS) {
        if (medium[field] === before.get(medium.id)?.[field] || asked(medium.id, field)) continue;
        expect(results.get(medium.id)?.[field]).toBe(medium[field]);
      }
    }
    for (const { id } of changed.deleted) if (!asked(id, "")) expect(results.has(id)).toBe(false);
  }

  async function expectNothingNew(computer: Computer): Promise<void> {
    const { conflicts, local, files, snapshot } = await look(computer);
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

  async function checkEnd(): Promise<void> {
    const contents = computers.map((computer) => contentOf(computer.items));
    for (const content of contents) expect(content).toEqual(contents[0]);
    for (const computer of computers) await expectNothingNew(computer);

    const left = new Map(computers[0]?.items.map((medium) => [medium.id, medium]));
    const accounted = new Set<string>();
    const account = (value: string) => {
      if (accounted.has(value)) return;
      accounted.add(value);
      for (const other of replaced.get(value) ?? []) account(other);
    };
    for (const medium of left.values()) for (const value of valuesOf(medium)) account(value);
    for (const { deletions } of computers) {
      for (const [id, values] of deletions) if (!left.has(id)) for (const value of values) account(value);
    }
    for (const value of overruledDeletions) account(value);
    expect([...published].filter((value) => !accounted.has(value))).toEqual([]);
  }

  return { computers, edit, rebuild, remove, restoreBackup, carry, look, sync, settle, checkEnd, next };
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
    deviceId: `computer-${index}`,
    place: "first",
    files: new Map(),
    backup: items,
    savedData: data,
    read: createSyncReader(),
  };
}

const valuesOf = (medium: MediaRecord) => FIELDS.map((field) => medium[field]);

function join(one: Deletions, other: Deletions): Deletions {
  const ids = new Set([...one.keys(), ...other.keys()]);
  return new Map([...ids].map((id) => [id, new Set([...(one.get(id) ?? []), ...(other.get(id) ?? [])])]));
}

function contentOf(items: readonly MediaRecord[]): string[] {
  return items.map((medium) => canonicalJson(pickSyncedFields(medium))).sort();
}
