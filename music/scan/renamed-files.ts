/**
 * Follows files that got another name before anybody read them here, as OneDrive renames what it hasn't downloaded. They
 * are known by length and time, and where several have these in common, by their names (`new-names`).
 */
import type { FileStatus } from "../../audio/file-status";
import type { MusicLocation1500, MusicRecord1500 } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { archived } from "../sources/archived";
import { sleepTurn, visitInTurns } from "../values";
import { fileTitle } from "./file-records";
import { type Alike, findNewNames } from "./new-names";
import { isGone, statusKey } from "./same-recording";

/** Files that aren't what the last scan saw, each with what it was then. */
export type ChangedFiles = ReadonlyMap<MusicLocation1500, FileStatus>;

function keyOf(location: MusicLocation1500): string | undefined {
  return archived(location.relativePath) ? undefined : statusKey(location);
}

/** Whether nobody knew of a song when all folders were last looked at. */
const isNewSong = ({ locations }: MusicRecord1500) => locations.every(({ isNew }) => isNew);

/** A name that a file had for a while: only a scan that was cut off saw it. */
const isPassed = (record: MusicRecord1500) => isNewSong(record) && isGone(record);

/**
 * The files that are gone, each with those that it may be now, or that it was for a while. A file of which the last scan
 * knew already stood beside it, so it is another one.
 */
async function findAlike(
  { catalogue }: Library,
  changed: ChangedFiles,
  names: "present" | "passed" = "present",
): Promise<Alike<CataloguedLocation>[]> {
  const files = new Map<string | undefined, Alike<CataloguedLocation>>();
  let hasNew = changed.size > 0;
  function addGone(entry: CataloguedLocation, key: string | undefined): void {
    const alike = files.get(key);
    if (alike) alike.gone.push(entry);
    else files.set(key, { gone: [entry], arrived: [], hasOthers: false });
  }
  await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location }) => {
    hasNew ||= location.isNew === true;
  });
  await visitInTurns(hasNew ? catalogue.records.values() : [], sleepTurn, (record) => {
    if (!isGone(record) || (names === "passed" && isNewSong(record))) return;
    for (const location of record.locations) addGone({ record, location }, keyOf(location));
  });
  for (const [location, status] of changed) {
    const entry = catalogue.locations.get(location.id);
    if (entry) addGone(entry, keyOf({ ...location, ...status }));
  }
  files.delete(undefined);
  await visitInTurns(files.size > 0 ? catalogue.locations.values() : [], sleepTurn, (entry) => {
    const { location, record } = entry;
    const isThere = names === "passed" ? isPassed(record) : location.available;
    const alike = isThere && !location.superseded ? files.get(keyOf(location)) : undefined;
    if (!alike) return;
    // Whoever has read both knows better.
    const isKnown = location.sha256 !== undefined && alike.gone.every((file) => file.location.sha256);
    const isNew = changed.has(location) || isNewSong(record);
    if (isNew && !isKnown) alike.arrived.push(entry);
    else alike.hasOthers = true;
  });
  return [...files.values()].filter(({ arrived }) => arrived.length > 0);
}

/** Those of the changed files whose places other files took. */
export async function findReplaced(library: Library, changed: ChangedFiles): Promise<Set<MusicLocation1500>> {
  const names = changed.size > 0 ? await findNewNames(await findAlike(library, changed)) : [];
  return new Set([...names].flat().flatMap(({ location }) => (changed.has(location) ? [location] : [])));
}

/** Brings songs to their files' new names. Only a look at all folders can tell which files are gone. */
export async function followRenamed(library: Library): Promise<void> {
  for (const names of ["passed", "present"] as const) {
    await takeNames(library, await findNewNames(await findAlike(library, new Map(), names)));
  }
}

async function takeNames(
  { catalogue, merging }: Library,
  names: ReadonlyMap<CataloguedLocation, CataloguedLocation>,
): Promise<void> {
  /** Whatever works in the next turn saves no half of a song. */
  async function turn(): Promise<void> {
    catalogue.touchTogether();
    await sleepTurn();
  }
  await visitInTurns(names, turn, ([before, after]) => {
    const [target, source] = [before, after].map(
      ({ location }) => catalogue.locations.get(location.id)?.record,
    );
    if (!target || !source || target === source || (before.location.sha256 && after.location.sha256)) return;
    keepKnown({ record: target, location: before.location }, { record: source, location: after.location });
    merging.absorb(target, source, "path", "same-size-and-time");
  });
  if (names.size === 0) return;
  // Only once, because a queue may hold the whole library; its earlier ids lead to the songs all the same.
  catalogue.canonicalPlaylists();
  catalogue.touchTogether();
}

/** A renamed file that nobody has read stands with all that is known of it, until a reading tells better. */
function keepKnown(before: CataloguedLocation, after: CataloguedLocation): void {
  if (after.location.sha256) return;
  const { id, relativePath, rootId, role, available, checkedRoot } = after.location;
  const place = { id, relativePath, rootId, role, available, checkedRoot };
  Object.assign(after.location, before.location, place, {
    scanned: false,
    superseded: false,
    isNew: undefined,
  });
  // Until then a song goes by its file's name.
  const isNamed = before.record.locations.every(
    (file) => before.record.title !== fileTitle(file.relativePath),
  );
  const title = isNamed ? before.record.title : fileTitle(relativePath);
  for (const { record } of [before, after]) record.title = title;
}

/**
 * Notes that folders were looked at: what is there now is new no more. In a source that couldn't be looked through a file
 * may still be found to be gone, and then be one of the new ones.
 */
export async function endArrivals(
  { catalogue }: Library,
  offlineRoots: readonly string[] = [],
): Promise<void> {
  let hasNew = false;
  await visitInTurns(catalogue.locations.values(), sleepTurn, ({ location }) => {
    if (!location.isNew || offlineRoots.includes(location.rootId)) return;
    location.isNew = undefined;
    hasNew = true;
  });
  if (hasNew) catalogue.touch();
}
