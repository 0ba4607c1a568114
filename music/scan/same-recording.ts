/**
 * What tells that two files hold the same recording. Scans, searches for changes, removals and playback all ask here, so
 * that a song's ratings stay with it whichever of them finds its file first.
 */
import type { MusicMetadata1500 } from "../../audio/record";
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";

/** Of the whole file, of the audio where its bounds are proven, and of what counts as sound in this library alone. */
const DIGESTS = ["sha256", "audioHash", "soundHash"] as const;
type Digested = Pick<MusicLocation1500 | MusicMetadata1500, (typeof DIGESTS)[number]>;

/** What only files with the same recording share, the strongest proof first. */
export const PROOFS = ["bytes", "audio", "sound"] as const;
export type Proof = (typeof PROOFS)[number];

/** A digest proves something only for files of one format, and whole files must be equally long. */
export function proofOf(location: MusicLocation1500, kind: Proof): string | undefined {
  const { audioHash, format, sha256, size, soundHash } = location;
  if (kind === "audio") return audioHash && `${format}:${audioHash.toLowerCase()}`;
  if (kind === "sound") return soundHash ? `${format}:${soundHash.toLowerCase()}` : undefined;
  return sha256 && `${format}:${size}:${sha256.toLowerCase()}`;
}

/**
 * Whether two recordings that share a proof are one. Two files with one sound may stand on two albums: only a file that
 * got another name with its tags is meant, so one of the two must have none left.
 */
export function isOneRecording(kind: Proof, one: MusicRecord1500, other: MusicRecord1500): boolean {
  return kind !== "sound" || isGone(one) || isGone(other);
}

function isGone({ locations }: MusicRecord1500): boolean {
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
