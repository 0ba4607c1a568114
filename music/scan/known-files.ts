/** The catalogued files by their places on the disk, each of them once. */
import { MUSIC_ROOT_ROLES, type MusicLocation1500, type MusicRootRole } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { keyPath, pathKey } from "../paths";
import { sleepTurn, visitInTurns } from "../values";

type Pair = readonly [kept: CataloguedLocation, spare: CataloguedLocation];

/**
 * The place to which the files of a prepared index belong. It often describes a folder that is a music folder anyway, or
 * becomes one later. That folder's own switch then tells whether it is read.
 */
export function placeOfIndex({ device: { settings } }: Library): MusicRootRole {
  const folder = keyPath(settings.indexed1990Root ?? "");
  const isSame = (role: MusicRootRole) => folder !== "" && keyPath(settings[`${role}Root`] ?? "") === folder;
  return MUSIC_ROOT_ROLES.find(isSame) ?? "indexed1990";
}

/** Of two entries for one file the one that was read is right, or else the later one. */
function pairOf(known: CataloguedLocation, entry: CataloguedLocation): Pair {
  return known.location.scanned && !entry.location.scanned ? [known, entry] : [entry, known];
}

/** What only an index told of a file goes to the recording that the file was found to hold. */
function isToldOnly({ scanned, size }: MusicLocation1500, kept: MusicLocation1500): boolean {
  return !scanned && size === kept.size;
}

function dropSpare({ catalogue, merging, records }: Library, [{ location }, spare]: Pair): void {
  const target = catalogue.locations.get(location.id)?.record;
  const source = catalogue.locations.get(spare.location.id)?.record;
  if (!target || !source) return;
  if (target !== source && source.locations.every((file) => isToldOnly(file, location))) {
    merging.absorb(target, source, target.identityKind, target.verification ?? "same-file");
  }
  Object.assign(spare.location, { superseded: true, available: false });
  records.refreshRepresentative(target);
}

/** Gives the files that are no history by source and path, as `bySource`, and brings entries for one file together. */
export async function findKnownFiles(library: Library): Promise<Map<string, CataloguedLocation>> {
  const { catalogue } = library;
  const place = placeOfIndex(library);
  const indexRoot = keyPath(library.device.settings.indexed1990Root ?? "");
  const files = new Map<string, CataloguedLocation>();
  const pairs: Pair[] = [];
  let isChanged = false;
  await visitInTurns(catalogue.locations.values(), sleepTurn, (entry) => {
    const { location } = entry;
    if (location.superseded) return;
    if (location.rootId === "indexed1990" && place !== "indexed1990") {
      const { available, checkedRoot } = location;
      // What lies in the folder of an earlier index isn't here.
      const isHere = !checkedRoot || checkedRoot === indexRoot;
      if (isHere) Object.assign(location, { rootId: place, role: place });
      else if (available) location.available = false;
      isChanged ||= isHere || available === true;
    }
    const key = pathKey(location.rootId, location.relativePath);
    const known = location.rootId === "share1990" ? undefined : files.get(key);
    const pair = known ? pairOf(known, entry) : undefined;
    if (pair) pairs.push(pair);
    files.set(key, pair?.[0] ?? entry);
  });
  for (const pair of pairs) dropSpare(library, pair);
  if (isChanged || pairs.length > 0) catalogue.touchTogether();
  return pairs.length > 0 ? catalogue.bySource() : files;
}
