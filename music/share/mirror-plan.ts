/** Finds local files that are copies of shared ones. Only what is beyond doubt counts. */
import { isSha256InAnyCase } from "../../shared/checks";
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import { takeInTurns } from "../values";

interface Tags {
  readonly title: string;
  readonly artist: string;
  readonly album: string;
  readonly durationSec: number | null;
}

export interface MirrorMatch {
  readonly target: MusicRecord1500;
  readonly source: MusicRecord1500;
  readonly cloud: MusicLocation1500;
  readonly tags: Tags;
}

interface Entry {
  readonly record: MusicRecord1500;
  readonly location: MusicLocation1500;
}

interface MirrorOptions {
  readonly allowed?: (location: MusicLocation1500) => boolean;
}

export interface MirrorPlanOptions extends MirrorOptions {
  readonly checkpoint: () => Promise<void>;
}

const ITEMS_PER_STEP = 1000;
const NO_NAMES: ReadonlySet<string> = new Set([
  "",
  "unknown",
  "unbekannt",
  "various",
  "various artists",
  "diverse",
]);
const SAME_DURATION_SEC = 2;
const DIGESTS = ["sha256", "audioHash"] as const;

/** Pauses after every thousand items, and gives the matches at its end. */
export function* mirrorSteps3000(
  records: Iterable<MusicRecord1500>,
  { allowed = () => true }: MirrorOptions = {},
): Generator<void, MirrorMatch[]> {
  const cloud = new Map<string, Entry[]>();
  const local = new Map<string, Entry[]>();
  const all = [...records];
  let items = 0;
  const isPause = () => ++items % ITEMS_PER_STEP === 0;
  const keyOf = (location: MusicLocation1500) =>
    isCurrent(location) && allowed(location) ? mirrorKey(location) : undefined;

  for (const record of all) {
    if (isPause()) yield;
    for (const location of record.locations) {
      const key = location.rootId === "share1990" ? keyOf(location) : undefined;
      if (key !== undefined) add(cloud, key, { record, location });
    }
  }

  // Only what has a counterpart is kept, or a large library leaves the host no time beside the collecting of garbage.
  for (const record of cloud.size > 0 ? all : []) {
    if (isPause()) yield;
    if (record.locations.some(isListed)) continue;
    for (const location of record.locations) {
      const key = location.rootId === "share1990" ? undefined : keyOf(location);
      if (key !== undefined && cloud.has(key) && tagsOf(record, location))
        add(local, key, { record, location });
    }
  }

  const targets = new Map<MusicRecord1500, MirrorMatch[]>();
  for (const [key, shared] of cloud) {
    if (isPause()) yield;
    const match = matchOf(shared, local.get(key) ?? []);
    if (!match) continue;
    const known = targets.get(match.source) ?? [];
    if (!known.some(({ target }) => target === match.target)) known.push(match);
    targets.set(match.source, known);
  }

  const matches: MirrorMatch[] = [];
  for (const [match, ...others] of targets.values()) {
    if (isPause()) yield;
    if (match && others.length === 0) matches.push(match);
  }
  return matches;
}

/** Runs the steps and waits between them; fails with what the checkpoint fails with. */
export async function planCloudMirrorsAsync3000(
  records: Iterable<MusicRecord1500>,
  { checkpoint, ...options }: MirrorPlanOptions,
): Promise<MirrorMatch[]> {
  return takeInTurns(mirrorSteps3000(records, options), checkpoint);
}

function add(table: Map<string, Entry[]>, key: string, entry: Entry): void {
  const entries = table.get(key);
  if (entries) entries.push(entry);
  else table.set(key, [entry]);
}

export const isCurrent = ({ available, superseded }: MusicLocation1500) => !superseded && available !== false;
const isListed = (location: MusicLocation1500) => location.rootId === "share1990" && isCurrent(location);

/** Equal for a shared file and its copy. */
export function mirrorKey({ relativePath, size }: MusicLocation1500): string | undefined {
  return size ? `${relativePath.replaceAll("\\", "/").normalize("NFC").toLowerCase()}\0${size}` : undefined;
}

/** The one shared file and the one local recording of a path and size, when all that is known of them agrees. */
function matchOf(shared: readonly Entry[], copies: readonly Entry[]): MirrorMatch | undefined {
  const [cloud] = shared;
  const [copy] = copies;
  const tags = copy && tagsOf(copy.record, copy.location);
  if (!cloud || !tags) return undefined;
  const { record: target } = cloud;
  const { record: source } = copy;
  const isOnePair =
    shared.every(({ record }) => record === target) && copies.every(({ record }) => record === source);
  const isDenied = target.locations
    .filter(({ superseded }) => !superseded)
    .map((location) => tagsOf(target, location))
    .some((known) => known && !agree(known, tags));
  if (!isOnePair || isDenied || inConflict(target, source, cloud.location)) return undefined;
  return { target, source, cloud: cloud.location, tags };
}

const folded = (text: string) => text.normalize("NFKC").trim().replace(/\s+/g, " ").toLowerCase();
const isName = (text: unknown): text is string =>
  typeof text === "string" && !NO_NAMES.has(text.trim().toLowerCase());

/** What is known of a file from its own tags, never from its name. */
function tagsOf(record: MusicRecord1500, location: MusicLocation1500): Tags | undefined {
  const { index1990: index } = record;
  const isIndexed = location.source === "prepared-index1990" && index?.status === "OK" && !index.issue;
  const found =
    location.scanned && location.metadata
      ? location.metadata
      : isIndexed
        ? { title: index.tagTitle3000, artist: index.tagArtist3000, album: record.album }
        : undefined;
  if (!found || !isName(found.title) || !isName(found.artist)) return undefined;
  const { album, artist, title } = found;
  return { title, artist, album: album ?? "", durationSec: location.durationSec ?? record.durationSec };
}

function agree(a: Tags, b: Tags): boolean {
  const isSameAlbum = !isName(a.album) || !isName(b.album) || folded(a.album) === folded(b.album);
  const isAsLong =
    !a.durationSec || !b.durationSec || Math.abs(a.durationSec - b.durationSec) <= SAME_DURATION_SEC;
  return (
    folded(a.title) === folded(b.title) && folded(a.artist) === folded(b.artist) && isSameAlbum && isAsLong
  );
}

function inConflict(target: MusicRecord1500, source: MusicRecord1500, cloud: MusicLocation1500): boolean {
  return DIGESTS.some((name) => {
    const one = digestsOf(target, name, cloud);
    const other = one.size > 0 ? digestsOf(source, name, cloud) : one;
    return other.size > 0 && new Set([...one, ...other]).size > 1;
  });
}

/** A copy that was exchanged since still tells what the shared file holds. */
export function wasCopy(
  { mirrorCloud3000: mark }: MusicLocation1500,
  { id, mtimeMs, size }: MusicLocation1500,
): boolean {
  return mark?.id === id && mark.size === size && mark.mtimeMs === mtimeMs;
}

function digestsOf(
  { locations }: MusicRecord1500,
  name: (typeof DIGESTS)[number],
  cloud: MusicLocation1500,
): Set<string> {
  const digests = new Set<string>();
  for (const location of locations) {
    const digest = location.superseded && !wasCopy(location, cloud) ? undefined : location[name];
    if (isSha256InAnyCase(digest)) digests.add(digest.toLowerCase());
  }
  return digests;
}
