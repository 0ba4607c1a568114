/**
 * Before a collection changes as a whole it is saved, in the midst of something else. Such a file tells by its name what
 * it is, and so does the window that asks where to put it.
 */
export const FORMER_COLLECTION = "bisheriger-Bestand";
export const BEFORE_IMPORT = "Schutzsicherung-vor-Import";

export function isFormerCollection(name: string): boolean {
  return name.includes(FORMER_COLLECTION) || name.includes(BEFORE_IMPORT);
}
