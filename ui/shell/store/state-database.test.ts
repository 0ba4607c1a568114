/*
 * Checks the database layer in two respects: which message a failed write gives, and how values
 * too large for one entry are kept in parts. The first test has the work itself fail with browser
 * errors, the second writes, replaces and damages a catalogue.
 */
import { expect, test } from "vitest";
import { validateDiscogsCatalog } from "../../../documents/backup-document";
import { settled } from "../base/storage";
import { createStateDatabase } from "./state-database";

const FULL = "Der Speicherplatz reicht nicht aus. Es wurde nichts geändert.";

// As the browser words them; the first is its own limit, the others were seen on disks without room.
test.each([
  ["QuotaExceededError", "", FULL],
  ["DataError", "Failed to write blobs (IOError)", FULL],
  ["UnknownError", "Connection is closing because of: IO error: .../000003.log: FILE_ERROR_NO_SPACE", FULL],
  ["UnknownError", "Internal error", "Speichern abgebrochen"],
])("a write that ends with %s: %s tells the user what is wrong", async (name, message, told) => {
  // Rejecting from within the work takes the same path as an error of the database, so no full
  // disk is needed.
  const fail = () => Promise.reject(new DOMException(message, name));
  await expect(createStateDatabase("state-test").write(fail, "Speichern abgebrochen")).rejects.toThrow(told);
});

test("a large catalogue comes back whole, is replaced without a rest, and shows when a part is lost", async () => {
  const name = "state-large-test";
  const state = createStateDatabase(name);
  const failure = "Speichern abgebrochen";
  // Keys start at 1 and ids at 0: a count of 2 gives 1 with id 0 and 2 with id 1.
  const map = (count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, id) => [id + 1, { id }]));
  const list = (count: number) => Array.from({ length: count }, (_, id) => ({ id }));
  // The sizes shrink from round to round, so parts left over from a longer value would show up.
  for (const [catalog, details] of [
    [list(250), map(201)],
    [list(101), map(3)],
    [[], {}],
  ]) {
    await state.write(async (entries) => {
      await entries.put("catalog", catalog);
      await entries.put("details", details);
    }, failure);
    await state.read(async (entries) => {
      expect([await entries.get("catalog"), await entries.get("details")]).toEqual([catalog, details]);
      // No round stores 202 details; the first comes closest with 201, where a single missing
      // entry must be noticed.
      expect([await entries.holds("catalog", catalog), await entries.holds("details", map(202))]).toEqual([
        true,
        false,
      ]);
    });
  }
  // The last round stored an empty list, so no part may remain.
  expect(await state.read((entries) => entries.keys("catalog#"))).toEqual([]);

  await state.write((entries) => entries.put("catalog", list(250)), failure);
  // Removes a single part behind the catalogue's back.
  await state.write(async (entries) => entries.delete("catalog#1"), failure);
  // Reading doesn't fail on the gap; it is the catalogue's validation that refuses the result.
  const damaged = await state.read((entries) => entries.get("catalog"));
  expect(damaged).not.toEqual(list(250));
  expect(() => validateDiscogsCatalog(damaged)).toThrow("Ungültiger Discogs-Katalog");
  await settled(indexedDB.deleteDatabase(name));
});
