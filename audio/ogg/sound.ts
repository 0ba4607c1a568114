import { createSoundDigest, type SoundDigest } from "../sound-digest";
import { FULL_SEGMENT, MAX_PAGE_BYTES, readPageHeader } from "./pages";

/**
 * Hears what the whole pages hold behind the first packets of a stream, which describe it. New tags make new pages, so
 * their heads don't count, nor where one ends.
 */
export function createPageSound(headerPackets: number): SoundDigest {
  const sound = createSoundDigest();
  let unheardPackets = headerPackets;
  /** The start of a page whose end is to come. */
  let rest = Buffer.alloc(0);

  return {
    take(piece) {
      // What is no page can't be told from what follows it.
      if (rest.length > MAX_PAGE_BYTES) return;
      const bytes = Buffer.concat([rest, piece]);
      let position = 0;
      for (;;) {
        const page = readPageHeader(bytes, position);
        const start = position + (page?.headerBytes ?? 0);
        const end = start + (page?.bodyBytes ?? 0);
        if (!page?.isComplete || end > bytes.length) break;
        if (page.isFirst) unheardPackets = headerPackets;
        if (unheardPackets <= 0) sound.take(bytes.subarray(start, end));
        unheardPackets -= page.segments.filter((length) => length < FULL_SEGMENT).length;
        position = end;
      }
      rest = bytes.subarray(position);
    },
    finish: sound.finish,
  };
}
