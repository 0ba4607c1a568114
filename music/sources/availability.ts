/** Whether a file is there now, and whether a recording can be heard. */
import {
  MUSIC_ROOT_ROLES,
  type MusicLocation1500,
  type MusicRecord1500,
  type MusicRootRole,
  type MusicSourceId,
} from "../../shared/music";
import type { Library } from "../library";
import { keyPath } from "../paths";
import { archived } from "./archived";
import type { SourceState } from "./state";

export interface Availability {
  /** The test whether a file is there now; made anew for each use. */
  sourceAvailability(): (location: MusicLocation1500) => boolean;
  usable(record: MusicRecord1500, isAvailable: (location: MusicLocation1500) => boolean): boolean;
}

export function createAvailability(library: Library, state: SourceState): Availability {
  const { options } = library;

  /** The folders that count, by their place, each with its key. */
  function presentFolders(): Map<MusicSourceId, string> {
    const { sources } = library;
    const nas: Partial<Record<MusicRootRole, boolean>> = state.nas ?? {};
    const present = new Map<MusicSourceId, string>();
    for (const role of MUSIC_ROOT_ROLES) {
      const root = sources.rootOf(role);
      if (root === undefined || nas[role] === false) continue;
      if (sources.isPermitted(role) && sources.isApproved(role)) present.set(role, keyPath(root));
    }
    return present;
  }

  return {
    sourceAvailability() {
      const present = presentFolders();
      const isShareOn = library.sources.isPermitted("share1990") && options.ownedCloud1990?.enabled === true;
      return (location) => {
        if (location.available !== true || location.superseded || archived(location.relativePath))
          return false;
        if (!library.isMirrorAllowed(location)) return false;
        if (location.rootId === "share1990") return isShareOn;
        const folder = present.get(location.rootId);
        return folder !== undefined && (!location.checkedRoot || location.checkedRoot === folder);
      };
    },

    usable(record, isAvailable) {
      const playable = record.locations.filter(
        (location) => library.isAllowed(record, location) && !archived(location.relativePath),
      );
      return playable.some(isAvailable) || library.completeAudio.available(record.id, playable);
    },
  };
}
