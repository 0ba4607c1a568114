/*
 * Checks that a faulty collection is refused with the message of its first fault, and that one of
 * the greatest permitted size passes.
 */
import { expect, test } from "vitest";
import { validateCollectionItems } from "./collection-items";
import { createRecord } from "./record";

const record = { ...createRecord(), id: "1", artist: "Anna", shelf: "1", position: "1" };

// The overlong list also repeats one id, yet its length is reported, because that is checked
// before the loop.
test.each<[fault: string, items: unknown]>([
  ["Ungültiger Datenbestand", { 0: record }],
  ["Ungültiger Datenbestand", Array(100_001).fill(record)],
  ["Ungültiger Eintrag", [record, null]],
  ["Interpret fehlt", [record, { ...record, artist: "", shelf: "" }, record]],
  ["Doppelte interne Kennung", [record, { ...record, id: "2" }, record]],
])("A collection is refused: %s", (fault, items) => {
  expect(() => validateCollectionItems(items)).toThrow(fault);
});

test("A collection holds up to 100,000 records", () => {
  const items = Array.from({ length: 100_000 }, (_, index) => ({ ...record, id: String(index) }));
  expect(() => validateCollectionItems(items)).not.toThrow();
});
