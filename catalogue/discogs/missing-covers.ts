import { useEffect, useMemo, useState } from "react";
import type { MediaRecord } from "../../records/record";
import { isDiscogsImage } from "../../shared/discogs";
import type { LocalCovers } from "../../ui/shell/base/discogs-requests";
import { runWhenIdle } from "../../ui/shell/base/idle";

const NONE: readonly string[] = [];

/** The covers of the collection without a copy on this computer, each once; none until they are looked through. */
export function useMissingCovers(items: readonly MediaRecord[], covers: LocalCovers): readonly string[] {
  const [addresses, setAddresses] = useState(NONE);
  useEffect(() => runWhenIdle(findDiscogsCovers(items), setAddresses), [items]);
  return useMemo(() => addresses.filter((address) => !Object.hasOwn(covers, address)), [addresses, covers]);
}

function* findDiscogsCovers(items: readonly MediaRecord[]): Generator<undefined, string[]> {
  const found = new Set<string>();
  for (const { cover } of items) {
    if (isDiscogsImage(cover)) found.add(cover);
    yield;
  }
  return [...found];
}
