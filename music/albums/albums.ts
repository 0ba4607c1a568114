/** Finds the library's recordings for the tracks of a physical album, so that it can be played in its own order. */
import { sameValue } from "../../shared/json";
import type {
  AlbumChoice,
  AlbumDescriptor1600,
  AlbumResolution1600,
  AlbumSlot1600,
  MusicArguments,
  MusicRecord1500,
} from "../../shared/music";
import { checkpoint1970, checkRequest1970 } from "../lanes";
import type { Library, MusicHandlers } from "../library";
import { clone } from "../values";
import { type FindCandidates, findMatch, indexCandidates } from "./candidates";
import { invalidAlbum, type Slot, slots } from "./slots";

export interface Albums {
  readonly actions: MusicHandlers<"albumPlayback">;
}

/** What the user decided about albums. */
interface Tables {
  readonly choices: Map<string, AlbumChoice>;
  /** The editions whose track lists albums without one borrow. */
  readonly sources: Map<string, AlbumDescriptor1600>;
}

const SLOTS_PER_TURN = 32;
const LONGEST_SOURCE = 4 * 1024 * 1024;

export function createAlbums(library: Library): Albums {
  const { catalogue, completeAudio, isAllowed } = library;

  /** Puts new tables in place and saves them, or leaves everything as it was. */
  async function save({ choices, sources }: Tables): Promise<void> {
    checkRequest1970();
    const { albumChoices, albumSources } = catalogue;
    if (sameValue([[...choices], [...sources]], [[...albumChoices], [...albumSources]])) return;
    Object.assign(catalogue, { albumChoices: choices, albumSources: sources });
    catalogue.touchLists();
    try {
      await catalogue.save();
    } catch (error) {
      Object.assign(catalogue, { albumChoices, albumSources });
      throw error;
    }
  }

  function availabilityOf(record: MusicRecord1500): AlbumSlot1600["availability"] {
    const files = record.locations.filter((location) => isAllowed(record, location));
    if (completeAudio.available(record.id, files) || files.some(({ available }) => available)) {
      return "available";
    }
    return files.some(({ available }) => available === undefined || available === null)
      ? "unchecked"
      : "offline";
  }

  /** The recording that the user confirmed, also after it went into another one. */
  function confirmedRecord(
    choice: AlbumChoice | undefined,
    { signature }: Slot,
    candidates: readonly MusicRecord1500[],
  ): MusicRecord1500 | undefined {
    if (choice?.signature !== signature) return undefined;
    return candidates.find(({ id }) => id === catalogue.canonical(choice.recordId));
  }

  function resolveSlot(
    slot: Slot,
    choice: AlbumChoice | undefined,
    candidates: readonly MusicRecord1500[],
    album: { albumId: string; albumTitle: string },
  ): AlbumSlot1600 {
    const { artist, index, position, slotKey, title } = slot;
    const confirmed = confirmedRecord(choice, slot, candidates);
    const match = confirmed
      ? { record: confirmed, reason: "confirmed" as const }
      : findMatch(slot, candidates, album);
    const unmatched = candidates.length > 0 ? "ambiguous" : "missing";
    return {
      index,
      title,
      artist,
      position,
      slotKey,
      status: match ? "matched" : unmatched,
      reason: match?.reason ?? unmatched,
      ...(match && { recordId: match.record.id }),
      record: match ? catalogue.expose(match.record) : null,
      candidates: candidates.map(catalogue.expose),
      availability: match ? availabilityOf(match.record) : "unchecked",
    };
  }

  /** The track list that the album borrows while it has none of its own. */
  function borrowedSource(album: AlbumDescriptor1600, { sources }: Tables): AlbumDescriptor1600 | undefined {
    return slots(album).length === 0 ? sources.get(album.id) : undefined;
  }

  async function albumRequest(input: MusicArguments<"albumPlayback">): Promise<AlbumResolution1600> {
    const { album, operation = "resolve" } = input;
    slots(album);
    const tables: Tables = {
      choices: new Map(catalogue.albumChoices),
      sources: new Map(catalogue.albumSources),
    };
    if (operation === "setTracklistSource") tables.sources.set(album.id, checkedSource(input));
    if (operation === "clearTracklistSource") tables.sources.delete(album.id);
    const source = borrowedSource(album, tables);
    const list = slots(source ? borrowTracks(album, source) : album);
    await checkpoint1970(true);

    const resolved: AlbumSlot1600[] = [];
    if (list.length > 0 || isChoice(operation)) {
      const candidatesOf = await indexCandidates(library, list);
      if (isChoice(operation)) takeChoice(input, list, candidatesOf, tables);
      const albumTitle = source?.title || album.title;
      for (const [index, slot] of list.entries()) {
        if (index % SLOTS_PER_TURN === 0) await checkpoint1970();
        const choice = tables.choices.get(choiceKey(album, slot));
        resolved.push(resolveSlot(slot, choice, candidatesOf(slot), { albumId: album.id, albumTitle }));
      }
      await checkpoint1970();
    }
    if (operation !== "resolve") await save(tables);
    return resolutionOf(album, resolved, source);
  }

  return {
    actions: { albumPlayback: (fields) => albumRequest(fields as MusicArguments<"albumPlayback">) },
  };
}

/** Whether an operation is about one track; what is no operation at all is refused there too. */
function isChoice(operation: string): boolean {
  return !["resolve", "setTracklistSource", "clearTracklistSource"].includes(operation);
}

function choiceKey({ id }: AlbumDescriptor1600, { slotKey }: Slot): string {
  return JSON.stringify([id, slotKey]);
}

function takeChoice(
  { album, operation, recordId, slotKey }: MusicArguments<"albumPlayback">,
  list: readonly Slot[],
  candidatesOf: FindCandidates,
  { choices }: Tables,
): void {
  const slot = list.find((other) => other.slotKey === slotKey);
  if (!slot) throw invalidAlbum("Unknown physical track");
  if (operation === "clear") {
    choices.delete(choiceKey(album, slot));
  } else if (operation === "confirm") {
    const record = candidatesOf(slot).find(({ id }) => id === recordId);
    if (!record) throw invalidAlbum("Recording is not a matching candidate");
    choices.set(choiceKey(album, slot), { signature: slot.signature, recordId: record.id });
  } else {
    throw invalidAlbum("Unknown album operation");
  }
}

function checkedSource({ album, source }: MusicArguments<"albumPlayback">): AlbumDescriptor1600 {
  const isUsable = source?.id !== album.id && slots(source).length > 0;
  if (!isUsable || !source || JSON.stringify(source).length > LONGEST_SOURCE) {
    throw invalidAlbum("Choose a different edition with a track list");
  }
  return clone(source);
}

function borrowTracks(album: AlbumDescriptor1600, source: AlbumDescriptor1600): AlbumDescriptor1600 {
  const tracks = source.tracks.map((track) => track && { ...track, artist: track.artist || source.artist });
  return { ...album, tracks };
}

function resolutionOf(
  { artist, id, title }: AlbumDescriptor1600,
  list: AlbumSlot1600[],
  source: AlbumDescriptor1600 | undefined,
): AlbumResolution1600 {
  const count = (status: AlbumSlot1600["status"]) => list.filter((slot) => slot.status === status).length;
  return {
    albumId: id,
    albumTitle: title,
    artist,
    total: list.length,
    found: count("matched"),
    missing: count("missing"),
    ambiguous: count("ambiguous"),
    recordIds: list.flatMap(({ recordId }) => recordId ?? []),
    slots: list,
    ...(source && { source: { id: source.id, title: source.title, artist: source.artist } }),
  };
}
