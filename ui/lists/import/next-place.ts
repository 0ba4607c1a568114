import type { AlbumFields } from "../../../documents/import/candidate";
import { locationOf } from "../../../documents/import/decide/register";
import { importLocationKey } from "../../../documents/import/understand/fields";
import type { MediaRecord } from "../../../records/record";

export type Place = Pick<AlbumFields, "shelf" | "position">;

/**
 * The next free place behind the last one, for few lists say where their media stand, and many follow the shelf. None where
 * that is a guess.
 */
export function nextPlace(
  items: readonly MediaRecord[],
  { kind, shelf: ownShelf, position }: AlbumFields,
  last: Place | undefined,
): Place | undefined {
  const shelf = ownShelf || last?.shelf;
  if (!kind || !shelf) return undefined;
  if (position) return { shelf, position };
  const taken = new Set(items.map(locationOf));
  const [, start = "", digits] =
    /^(.*?)(\d{1,9})$/.exec((last?.shelf === shelf && last.position) || "0") ?? [];
  if (!digits) return undefined;
  for (let number = Number(digits) + 1; ; number += 1) {
    const next = start + String(number).padStart(digits.length, "0");
    if (!taken.has(importLocationKey({ kind, shelf, position: next }))) return { shelf, position: next };
  }
}
