import { type ApplyComment, createCommentRules } from "../comments";
import { type ByteRange, invalidAudio, type MusicMetadata1500 } from "../record";
import type { ByteSource } from "../source";
import { findBox, type ListBoxes, type Mp4Box } from "./boxes";

const MAX_DEPTH = 5;
/** A longer value is a picture. */
const MAX_VALUE_BYTES = 65_536;
/** What stands before a value: its type and its language. */
const VALUE_HEADER_BYTES = 8;

const textKeys: ReadonlyMap<string, string> = new Map([
  ["©nam", "TITLE"],
  ["©ART", "ARTIST"],
  ["aART", "ALBUMARTIST"],
  ["©alb", "ALBUM"],
  ["©day", "DATE"],
  ["©gen", "GENRE"],
]);
const numberKeys: ReadonlyMap<string, string> = new Map([
  ["trkn", "TRACKNUMBER"],
  ["disk", "DISCNUMBER"],
]);

/** Takes the tags below a `moov` box into the record. */
export async function readTags(
  source: ByteSource,
  listBoxes: ListBoxes,
  movie: readonly Mp4Box[],
  meta: MusicMetadata1500,
): Promise<void> {
  const apply = createCommentRules(meta);
  let fault: unknown;
  /** The tags may stand before the fault. */
  const listFound = (range: ByteRange) =>
    listBoxes(range, (found) => {
      fault ??= found;
    });

  async function walk(boxes: readonly Mp4Box[], depth: number): Promise<void> {
    if (depth > MAX_DEPTH) throw invalidAudio("M4A metadata nesting limit");
    for (const box of boxes) {
      if (box.type === "udta") await walk(await listFound(box), depth + 1);
      else if (box.type === "meta" && box.end - box.start >= 8) {
        // Version and flags stand before its boxes, but where QuickTime's rules were followed.
        const isBare = (await source.at(box.start + 4, 4)).toString("latin1") === "hdlr";
        await walk(await listFound({ start: box.start + (isBare ? 0 : 4), end: box.end }), depth + 1);
      } else if (box.type === "ilst") {
        for (const item of await listFound(box)) await readItem(source, item, await listFound(item), apply);
      }
    }
  }

  await walk(movie, 0);
  if (fault) throw fault;
}

async function readItem(
  source: ByteSource,
  { type }: Mp4Box,
  content: readonly Mp4Box[],
  apply: ApplyComment,
): Promise<void> {
  const textKey = textKeys.get(type);
  const numberKey = numberKeys.get(type);
  const data = findBox(content, "data");
  const length = data ? data.end - data.start - VALUE_HEADER_BYTES : -1;
  if (!data || length < 0 || length > MAX_VALUE_BYTES || !(textKey || numberKey)) return;
  const value = await source.at(data.start + VALUE_HEADER_BYTES, length);
  if (textKey) apply(textKey, value.toString("utf8"));
  // "3 of 12" keeps the 3 here.
  const number = numberKey && value.length >= 4 ? value.readUInt16BE(2) : 0;
  if (numberKey && number > 0) apply(numberKey, String(number));
}
