/**
 * Files that exchange their names, as when an album gets new numbers, are told apart by what they hold. Where OneDrive
 * carries that out before anybody has read them, their lengths and times must do.
 */
import type { FileStatus } from "../../audio/file-status";
import type { MusicLocation1500 } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { sleepTurn, visitInTurns } from "../values";
import { isUnchanged } from "./read-file";
import { statusKey } from "./same-recording";
import type { FoundFile } from "./walk";

export interface ExchangedNames {
  /** Lets a file that another one's name has come to begin anew; tells whether it did. Comes before it is read. */
  leave(entry: CataloguedLocation, found: FoundFile): boolean;
  /** Does the same where only the whole walk can tell. */
  leaveLate(): Promise<void>;
}

export function createExchangedNames(
  { catalogue, records }: Library,
  files: ReadonlyMap<string, CataloguedLocation>,
): ExchangedNames {
  /** The files as the last scan saw them. */
  let before: Map<string | undefined, MusicLocation1500> | undefined;
  const unclear = new Map<MusicLocation1500, FileStatus>();

  function setAside({ location, record }: CataloguedLocation): void {
    Object.assign(location, { superseded: true, available: false });
    records.refreshRepresentative(record);
    catalogue.touchTogether();
  }

  return {
    leave(entry, { isAway, source, status }) {
      const { location } = entry;
      const { mtimeMs, size } = location;
      if (!status || !size || !mtimeMs || isUnchanged({ ...location, scanned: true }, status)) return false;
      if (location.sha256 && !isAway) return false;
      before ??= new Map([...files.values()].map(({ location }) => [statusKey(location), location]));
      const earlier = before.get(statusKey({ ...status, rootId: source.id }));
      if (earlier && earlier !== location) {
        setAside(entry);
        return true;
      }
      if (isAway) unclear.set(location, { mtimeMs, size });
      return false;
    },

    async leaveLate() {
      const names = new Map([...unclear].map(([file, status]) => [statusKey({ ...file, ...status }), file]));
      const left = new Set<MusicLocation1500>();
      await visitInTurns(names.size > 0 ? catalogue.locations.values() : [], sleepTurn, ({ location }) => {
        const file = location.available && !location.superseded && names.get(statusKey(location));
        if (file && file !== location) left.add(file);
      });
      for (const file of left) {
        const entry = catalogue.locations.get(file.id);
        const { available, checkedRoot, mtimeMs, relativePath, rootId, size, superseded } = file;
        if (!entry || superseded || rootId === "share1990") continue;
        const { location } = records.addFile(rootId, relativePath);
        Object.assign(location, { available, checkedRoot, mtimeMs, size, scanned: false });
        Object.assign(file, unclear.get(file));
        setAside(entry);
      }
    },
  };
}
