/**
 * Files that exchange their names, as when an album gets new numbers, are told apart by what they hold. Where OneDrive
 * carries that out before anybody has read them, their lengths and times must do.
 */
import type { FileStatus } from "../../audio/file-status";
import type { MusicLocation1500 } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { sleepTurn, visitInTurns } from "../values";
import { findReplaced } from "./renamed-files";
import { statusKey } from "./same-recording";
import { folderSources } from "./source-walk";
import type { FoundFile } from "./walk";

export interface ExchangedNames {
  /**
   * Lets a file begin anew that came from another name, and not go on as the one that was here; tells whether it did.
   * Has to end before the file is read.
   */
  separate(entry: CataloguedLocation, found: FoundFile): boolean;
  /** Does the same for files of which only the whole walk can tell. */
  separateLate(): Promise<void>;
}

export async function createExchangedNames(
  library: Library,
  files: ReadonlyMap<string, CataloguedLocation>,
): Promise<ExchangedNames> {
  const { catalogue, records } = library;
  /** The files as the last scan saw them. */
  const before = new Map<string | undefined, MusicLocation1500>();
  const isInStep = folderSources(library).some(({ kind }) => kind === "onedrive");
  await visitInTurns(isInStep ? files.values() : [], sleepTurn, ({ location }) => {
    before.set(statusKey(location), location);
  });
  const changed = new Map<MusicLocation1500, FileStatus>();

  function setAside({ location, record }: CataloguedLocation): void {
    Object.assign(location, { superseded: true, available: false });
    records.refreshRepresentative(record);
    catalogue.touchTogether();
  }

  return {
    separate(entry, { isAway, source, status }) {
      const { location } = entry;
      const { mtimeMs, size } = location;
      const isChanged = status && size && mtimeMs && (status.size !== size || status.mtimeMs !== mtimeMs);
      if (!isChanged || (location.sha256 && !isAway)) return false;
      if (isAway) {
        changed.set(location, { mtimeMs, size });
        return false;
      }
      const earlier = before.get(statusKey({ ...status, rootId: source.id }));
      if (!earlier || earlier === location) return false;
      setAside(entry);
      return true;
    },

    async separateLate() {
      for (const file of await findReplaced(library, changed)) {
        const entry = catalogue.locations.get(file.id);
        const { available, checkedRoot, mtimeMs, relativePath, rootId, size, superseded } = file;
        if (!entry || superseded || rootId === "share1990") continue;
        const { location } = records.addFile(rootId, relativePath);
        Object.assign(location, { available, checkedRoot, mtimeMs, size, scanned: false });
        Object.assign(file, changed.get(file));
        setAside(entry);
      }
    },
  };
}
