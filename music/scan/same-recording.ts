/**
 * What tells that two files hold the same recording. Scans, searches for changes, removals and playback all ask here, so
 * that a song's ratings stay with it whichever of them finds its file first. The surest proof comes first: equal bytes,
 * equal audio, equal sound under other tags. Of a file that nobody has read its length, time and name must do
 * (`renamed-files`). For the songs of shared lists the same holds in the same order (`song-evidence`).
 */
import type { MusicMetadata1500 } from "../../audio/record";
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import type { CataloguedLocation } from "../library";

/** Of the whole file, of the audio where its bounds are proven, and of what counts as sound in this library alone. */
const DIGESTS = ["sha256", "audioHash", "soundHash"] as const;
type Digested = Pick<MusicLocation1500 | MusicMetadata1500, (typeof DIGESTS)[number]>;

/** What only files with the same recording share, the strongest proof first. */
export const PROOFS = ["bytes", "audio", "sound"] as const;
export type Proof = (typeof PROOFS)[number];

export const SIGNS = 2 ** 22;

/** A digest proves something only for files of one format, and whole files must be equally long. */
export function proofOf(location: MusicLocation1500, kind: Proof): string | undefined {
  const { audioHash, format, sha256, size, soundHash } = location;
  if (kind === "audio") return audioHash && `${format}:${audioHash.toLowerCase()}`;
  if (kind === "sound") return soundHash ? `${format}:${soundHash.toLowerCase()}` : undefined;
  return sha256 && `${format}:${size}:${sha256.toLowerCase()}`;
}

/** A number below `SIGNS`. Files that share the proof have the same, and few others do. */
export function signOf({ audioHash, sha256, soundHash }: MusicLocation1500, kind: Proof): number | undefined {
  const digest = { bytes: sha256, audio: audioHash, sound: soundHash }[kind];
  return digest ? Number.parseInt(digest.slice(0, 6), 16) % SIGNS : undefined;
}

/**
 * Equal for a file before and after it was renamed. It proves nothing by itself, for the parts of a talking book often have
 * one length and time: `renamed-files` asks what else can be known.
 */
export function statusKey({
  mtimeMs,
  rootId,
  size,
}: Pick<MusicLocation1500, "mtimeMs" | "rootId" | "size">): string | undefined {
  return size && mtimeMs && rootId !== "share1990" ? `${size}:${mtimeMs}` : undefined;
}

/**
 * Whether the recordings of two files that share a proof are one. Two files with one sound may stand on two albums: only
 * a file that got another name with its tags is meant, so one of the two recordings must have none left.
 */
export function isOneRecording(kind: Proof, one: CataloguedLocation, other: CataloguedLocation): boolean {
  if (kind === "bytes" || kind === "audio") return true;
  return [one, other].some(({ record }) => isGone(record));
}

/** Whether a recording has no file any more. */
export function isGone({ locations }: MusicRecord1500): boolean {
  return locations.every(({ available, superseded }) => superseded || !available);
}

/** The digests of a file that are known. */
export function digestsOf(file: Digested): string[] {
  return DIGESTS.flatMap((name) => file[name]?.toLowerCase() ?? []);
}

/** Whether a file, as it was read last, has the bytes or the sound of a new reading. */
export function holds(location: MusicLocation1500, metadata: MusicMetadata1500): boolean {
  return DIGESTS.some((name) => location[name] && location[name].toLowerCase() === metadata[name]);
}

/** Whether a file still is the recording that it was. Where its sound can't be told, nobody can say that it isn't. */
export function mayBeSame(location: MusicLocation1500, metadata: MusicMetadata1500): boolean {
  const isUnknown = !location.sha256 || location.soundHash === null || metadata.soundHash === null;
  return isUnknown || holds(location, metadata);
}
