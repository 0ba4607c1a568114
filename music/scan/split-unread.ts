import type { MusicLocation1500 } from "../../shared/music";
import type { Library } from "../library";
import { sleepTurn, visitInTurns } from "../values";

const DIGESTS = ["sha256", "audioHash", "soundHash"] as const;

/**
 * A file that changed while its content was away still stands with what it held. Once that was found in another file,
 * nobody knows any more what it holds: it gets a title of its own until it is read.
 */
export async function splitUnread({ catalogue, records }: Library): Promise<void> {
  const left: MusicLocation1500[] = [];
  await visitInTurns(catalogue.records.values(), sleepTurn, ({ locations }) => {
    if (locations.length < 2) return;
    for (const file of locations) {
      if (file.scanned || file.superseded || file.rootId === "share1990" || !file.sha256) continue;
      const isElsewhere = locations.some(
        (other) =>
          other.scanned &&
          !other.superseded &&
          DIGESTS.some((name) => file[name] && other[name] === file[name]),
      );
      if (isElsewhere) left.push(file);
    }
  });
  for (const file of left) {
    const { available, checkedRoot, mtimeMs, relativePath, rootId, size } = file;
    const before = catalogue.locations.get(file.id)?.record;
    if (rootId === "share1990" || !before) continue;
    Object.assign(file, { superseded: true, available: false });
    const { location } = records.addFile(rootId, relativePath);
    Object.assign(location, { available, checkedRoot, mtimeMs, size, scanned: false });
    records.refreshRepresentative(before);
  }
  if (left.length > 0) catalogue.touchTogether();
}
