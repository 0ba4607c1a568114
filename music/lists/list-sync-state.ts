/** What the list sync remembers on this computer. */
import { isPlainRecord } from "../../shared/json";
import { absolute } from "../paths";
import {
  fileDocument,
  formatError,
  type ListFile,
  type ListRows,
  noRows,
  readFileDocument,
  readRowsDocument,
  rowsDocument,
} from "./list-file";
import type { WrittenRows } from "./list-writes";
import { validPlaylistId } from "./shared-paths";

const MOST_LOCAL_PLAYLISTS = 10_000;

export interface ListSyncState {
  readonly folder: string;
  readonly enabled: boolean;
  /** Whether the library's own lists were offered to the shared file. */
  readonly seeded: boolean;
  /** The shared file as it was last seen or written. */
  readonly mirror?: ListFile | undefined;
  /** Changed here and not yet in the shared file. */
  readonly pending: ListRows;
  /** Playlists with titles that others can't know. */
  readonly localOnlyPlaylists: ReadonlySet<string>;
  /** From the oldest write to the newest. */
  readonly written: readonly WrittenRows[];
}

export function freshState(folder: string): ListSyncState {
  return {
    folder,
    enabled: true,
    seeded: false,
    pending: noRows,
    localOnlyPlaylists: new Set(),
    written: [],
  };
}

/** The text of what never changes in place. Most of the lists stay the same from one change to the next. */
const texts = new WeakMap<object, string>();

function textOf<Part extends object>(part: Part, documentOf: (part: Part) => object): string {
  const text = texts.get(part) ?? JSON.stringify(documentOf(part));
  texts.set(part, text);
  return text;
}

export function stateText(state: ListSyncState, writer: string): string {
  const { enabled, folder, localOnlyPlaylists, mirror, pending, seeded, written } = state;
  const writtenTexts = written.map((rows) => textOf(rows, writtenDocument));
  const members = {
    version: "1",
    folder: JSON.stringify(folder),
    enabled: `${enabled}`,
    seeded: `${seeded}`,
    mirror: mirror ? textOf(mirror, fileDocument) : "null",
    pending: textOf(pending, rowsDocument),
    localOnlyPlaylists: JSON.stringify([...localOnlyPlaylists]),
    writer: JSON.stringify(writer),
    written: `[${writtenTexts.join(",")}]`,
  };
  return `{${Object.entries(members)
    .map(([name, text]) => `"${name}":${text}`)
    .join(",")}}`;
}

function writtenDocument({ before, rows, write }: WrittenRows): object {
  return { write, rows: rowsDocument(rows), before: rowsDocument(before) };
}

export function readStateDocument(value: unknown, ownWriter: string): ListSyncState {
  if (!isPlainRecord(value) || value.version !== 1) throw formatError();
  const { enabled, folder, localOnlyPlaylists, mirror, pending, seeded, writer, written } = value;
  const isLocalList =
    Array.isArray(localOnlyPlaylists) &&
    localOnlyPlaylists.length <= MOST_LOCAL_PLAYLISTS &&
    localOnlyPlaylists.every(validPlaylistId);
  if (typeof enabled !== "boolean" || typeof seeded !== "boolean" || !isLocalList) throw formatError();
  return {
    folder: readFolder(folder),
    enabled,
    seeded,
    mirror: mirror === null ? undefined : readFileDocument(mirror),
    pending: readRowsDocument(pending),
    localOnlyPlaylists: new Set(localOnlyPlaylists),
    // The writes of a copied or older state are not this computer's to look after.
    written: writer === ownWriter && Array.isArray(written) ? written.map(readWritten) : [],
  };
}

function readFolder(folder: unknown): string {
  try {
    return absolute(folder);
  } catch {
    throw formatError();
  }
}

function readWritten(value: unknown): WrittenRows {
  if (!isPlainRecord(value) || !Number.isSafeInteger(value.write)) throw formatError();
  return {
    write: Number(value.write),
    rows: readRowsDocument(value.rows),
    before: readRowsDocument(value.before),
  };
}
