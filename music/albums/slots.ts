/** The tracks of a physical album in their order. */
import { sha256Hex } from "../../host/files/sha256";
import { CodedError } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import type { AlbumDescriptor1600, AlbumTrack } from "../../shared/music";
import { normalize } from "./normalize";

/** Sides and discs sort before the tracks on them. */
interface TrackOrder {
  readonly form: "side" | "disc" | "track";
  readonly keys: readonly [disc: number, side: number, track: number];
}

export interface Slot {
  readonly index: number;
  readonly title: string;
  readonly artist: string;
  readonly position: string;
  readonly slotKey: string;
  /** Changes with the track's artist, title or position. */
  readonly signature: string;
  readonly order: TrackOrder | undefined;
}

const LONGEST_ID = 500;
const LONGEST_TEXT = 2000;
const LONGEST_POSITION = 200;
const MOST_TRACKS = 5000;
const NO_TRACKS: readonly unknown[] = ["heading", "index"];

export function invalidAlbum(message: string): CodedError {
  return new CodedError("invalid_album", message);
}

function shortText(value: unknown): string {
  return String(value ?? "")
    .slice(0, LONGEST_TEXT)
    .trim();
}

function isAlbum(album: unknown): album is AlbumDescriptor1600 {
  return (
    isPlainRecord(album) &&
    typeof album.id === "string" &&
    album.id !== "" &&
    album.id.length <= LONGEST_ID &&
    Array.isArray(album.tracks) &&
    album.tracks.length <= MOST_TRACKS
  );
}

export function slots(album: unknown): Slot[] {
  if (!isAlbum(album)) throw invalidAlbum("Physical album and track list required");
  const list = album.tracks.flatMap((track, index) =>
    isPlayable(track) ? slotOf(track, index, album.artist) : [],
  );
  if (new Set(list.map(({ slotKey }) => slotKey)).size < list.length) {
    throw invalidAlbum("Duplicate track identifiers");
  }
  return sortSlots(list);
}

function isPlayable(track: AlbumTrack | null | undefined): track is AlbumTrack {
  return (
    shortText(track?.title) !== "" &&
    !NO_TRACKS.includes(shortText(track?.type_ || track?.type).toLowerCase())
  );
}

function slotOf(track: AlbumTrack, index: number, albumArtist: string): Slot {
  const title = shortText(track.title);
  const artist = shortText(track.artist) || shortText(albumArtist);
  const position = String(track.position ?? "").slice(0, LONGEST_POSITION);
  const signed = [normalize(artist), normalize(title), position].join("\0");
  return {
    index,
    title,
    artist,
    position,
    slotKey: track.id ? `id:${String(track.id).slice(0, LONGEST_ID)}` : `position:${position}#${index}`,
    signature: sha256Hex(signed),
    order: orderOf(position),
  };
}

function orderOf(position: string): TrackOrder | undefined {
  const text = position.trim().toUpperCase();
  const side = /^(?:(\d+)\s*[-.]?\s*)?([A-Z])\s*[-.]?\s*(\d+)$/.exec(text);
  if (side) {
    const [, disc = 1, letter = "", track] = side;
    return { form: "side", keys: [Number(disc), letter.charCodeAt(0), Number(track)] };
  }
  const disc = /^(?:CD|DISC|PLATTE)?\s*(\d+)\s*[-./]\s*(\d+)$/.exec(text);
  if (disc) return { form: "disc", keys: [Number(disc[1]), 0, Number(disc[2])] };
  return /^\d+$/.test(text) ? { form: "track", keys: [1, 0, Number(text)] } : undefined;
}

/** Positions sort only when all of them are written in the same form. */
function sortSlots(list: Slot[]): Slot[] {
  const form = list[0]?.order?.form;
  if (form === undefined || list.some(({ order }) => order?.form !== form)) return list;
  const key = ({ order }: Slot, at: 0 | 1 | 2) => order?.keys[at] ?? 0;
  return list.sort((a, b) => key(a, 0) - key(b, 0) || key(a, 1) - key(b, 1) || key(a, 2) - key(b, 2));
}
