/**
 * Files that exchange their names, as when an album gets new numbers, are told apart by what they hold. Where OneDrive
 * carries that out before anybody has read them, their lengths and times must do.
 */
import type { FileStatus } from "../../audio/file-status";
import type { MusicLocation1500 } from "../../shared/music";
import type { CataloguedLocation, Library } from "../library";
import { sleepTurn, visitInTurns } from "../values";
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
  /** What each file that was there looked like: a copy that stays as it was is no file with a new name. */
  const stood = new Map<MusicLocation1500, string | undefined>();
  await visitInTurns(isInStep ? files.values() : [], sleepTurn, ({ location }) => {
    before.set(statusKey(location), location);
    if (location.available) stood.set(location, statusKey(location));
  });
  const unclear = new Map<MusicLocation1500, FileStatus>();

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
      const earlier = before.get(statusKey({ ...status, rootId: source.id }));
      if (earlier && earlier !== location) {
        setAside(entry);
        return true;
      }
      if (isAway) unclear.set(location, { mtimeMs, size });
      return false;
    },

    async separateLate() {
      const names = new Map([...unclear].map(([file, status]) => [statusKey({ ...file, ...status }), file]));
      const left = new Set<MusicLocation1500>();
      await visitInTurns(names.size > 0 ? catalogue.locations.values() : [], sleepTurn, ({ location }) => {
        const file = location.available && !location.superseded && names.get(statusKey(location));
        if (file && file !== location && stood.get(location) !== statusKey(location)) left.add(file);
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
