/** Finds out which recordings shared files hold that were exchanged together with their local copies. */
import type { MusicLocation1500 } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { visitInTurns } from "../values";
import { isCurrent, type MirrorPlanOptions, mirrorKey, wasCopy } from "./mirror-plan";

const markOf = ({ id, mtimeMs, size }: MusicLocation1500) => ({ id, size: size ?? 0, mtimeMs });
const isShared = ({ rootId }: MusicLocation1500) => rootId === "share1990";

/**
 * As long as nobody has read a new shared file it stands with the recording that was there before. Its copy may have been
 * read and may belong to another one. Then the shared file goes there, or that one would get the other's rating.
 */
export async function followCopies(
  { catalogue, records }: Library,
  { allowed = () => true, checkpoint }: MirrorPlanOptions,
): Promise<void> {
  const doubtful = new Map<string, CataloguedLocation>();
  let isMarked = false;
  await visitInTurns(catalogue.records.values(), checkpoint, (record) => {
    if (record.locations.length < 2) return;
    const others = record.locations.filter((other) => other.scanned && !isShared(other));
    for (const location of others.length > 0 ? record.locations : []) {
      if (!isShared(location) || !isCurrent(location)) continue;
      const key = mirrorKey(location);
      // Both got new tags, and are equal again.
      const copies = others.filter((other) => isCurrent(other) && key && mirrorKey(other) === key);
      for (const copy of copies.filter((copy) => copy.mirrorCloud3000 && !wasCopy(copy, location))) {
        copy.mirrorCloud3000 = markOf(location);
        isMarked = true;
      }
      if (!key || copies.length > 0 || location.scanned) continue;
      if (others.some((other) => wasCopy(other, location))) continue;
      doubtful.set(key, { record, location });
    }
  });
  if (isMarked) catalogue.touch();
  if (doubtful.size === 0) return;
  await visitInTurns(catalogue.locations.values(), checkpoint, ({ location: copy, record }) => {
    if (isShared(copy) || !copy.scanned || !isCurrent(copy) || !allowed(copy)) return;
    const { location, record: earlier } = doubtful.get(mirrorKey(copy) ?? "") ?? {};
    if (!location || !earlier?.locations.includes(location)) return;
    earlier.locations = earlier.locations.filter((other) => other !== location);
    record.locations.push(location);
    catalogue.locations.set(location.id, { record, location });
    copy.mirrorCloud3000 = markOf(location);
    for (const each of [earlier, record]) records.refreshRepresentative(each);
    catalogue.touchTogether();
  });
}
