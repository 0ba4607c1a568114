import type { Library } from "../library";

/**
 * Lets searches and statistics count anew after files came or went with their source. The catalogue file holds
 * nothing of that, so this alone never makes it be written.
 */
export function renewViews({ catalogue }: Library): void {
  const isSaved = catalogue.persistedRevision === catalogue.revision;
  catalogue.touch();
  if (isSaved) catalogue.persistedRevision = catalogue.revision;
}
