import type { MediaTrack } from "../../../records/record";
import { couldBecome } from "../understand/retyped-cells";
import { typedTime } from "../understand/retyped-times";

/** The tracks of a table that has lost what is stored beside its cells, without what programs have made of them. */
export function withStoredTexts(stored: readonly MediaTrack[], found: readonly MediaTrack[]): MediaTrack[] {
  const isOf = (one: MediaTrack, other: MediaTrack) =>
    one.id && other.id
      ? one.id === other.id
      : couldBecome(one.title, other.title) && (!other.position || couldBecome(one.position, other.position));
  return found.map((track) => {
    const same = stored.filter((other) => isOf(other, track));
    const before =
      same.find(({ duration }) => couldBecome(duration, track.duration)) ??
      same[0] ??
      // Somebody may have numbered it anew.
      stored.find(({ title }) => title !== "" && couldBecome(title, track.title));
    if (!before) return track;
    const texts = { ...track };
    for (const field of ["title", "position", "group", "side", "year", "duration", "counter"] as const) {
      const text = texts[field];
      if (!text) continue;
      const isTime = field === "duration" || field === "counter";
      if (couldBecome(before[field] ?? "", text)) texts[field] = before[field] ?? "";
      else if (isTime) texts[field] = typedTime(text, before[field] || text);
    }
    return texts;
  });
}
