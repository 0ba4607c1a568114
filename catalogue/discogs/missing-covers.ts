import { isDiscogsImage } from "../../shared/discogs";
import { derived } from "../../ui/collection/rules/derived";
import type { MediaRecord } from "../../ui/collection/rules/record";
import type { LocalCovers } from "../../ui/shell/base/discogs-requests";

const discogsCovers = derived((items: readonly MediaRecord[]) =>
  [...new Set(items.map(({ cover }) => cover))].filter(isDiscogsImage),
);

/** The addresses of all covers without a copy on this computer, each once. */
export function missingCovers(items: readonly MediaRecord[], covers: LocalCovers): string[] {
  return discogsCovers(items).filter((address) => !Object.hasOwn(covers, address));
}
