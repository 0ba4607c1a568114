/** What the music library needs of the collection to find the recordings of physical media. */

import { recordFormat, trackArtist } from "../../records/display";
import type { MediaRecord } from "../../records/record";
import { type FilterMedium1503, MEDIA_FORMATS_1503, type MediaFormat } from "../../shared/music";

export const physicalFormatOrder1503 = MEDIA_FORMATS_1503;

const recordFormats = { lp: "LP", single: "Single", maxi: "Maxi", ep: "EP", other: "Vinyl" } as const;

/** A maxi is often catalogued as a single: its title or a 12-inch disc tells. */
function isMaxi(record: MediaRecord): boolean {
  if (/\bmaxi[\s-]*single\b/i.test(record.title)) return true;
  if (recordFormat(record) !== "single") return false;
  const formats = (record.formats ?? []).flatMap(({ name, descriptions = [] }) => [name, ...descriptions]);
  return /\b12\s*(?:["″]|inch|zoll)/i.test([record.format, ...formats].join(" "));
}

/** Nothing for video cassettes and books. */
export function physicalFormat(record: MediaRecord): MediaFormat | undefined {
  if (record.kind === "Schallplatte") {
    return !record.record_format && isMaxi(record) ? "Maxi" : recordFormats[recordFormat(record)];
  }
  return record.kind === "VC" || record.kind === "Buch" ? undefined : record.kind;
}

export function mediaFilterCollection1503(records: readonly MediaRecord[]): FilterMedium1503[] {
  return records.flatMap((record) => {
    const format = physicalFormat(record);
    if (!format) return [];
    const tracks = record.tracks.map((track) => ({
      artist: trackArtist(record, track) ?? "",
      title: track.title ?? "",
    }));
    return [{ id: record.id, format, artist: record.artist ?? "", album: record.title ?? "", tracks }];
  });
}
