import type { Library } from "../library";

/**
 * Saves the catalogue when the user's request changed it, or when an earlier change could not be saved: whoever tries
 * again must not hear of a success before the file holds it.
 */
export type SaveChanges = (isChanged: boolean, touch?: () => void) => Promise<void>;

export function createSaveChanges({ catalogue }: Library): SaveChanges {
  let lastChange = 0;
  return async (isChanged, touch = catalogue.touch) => {
    if (isChanged) {
      touch();
      lastChange = catalogue.revision;
    }
    if (catalogue.persistedRevision < lastChange) await catalogue.save();
  };
}
