import { appendFileSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { note, openNotes, readOutcomes, UNFINISHED } from "./notes";

test("a pass goes on after whatever ended it, and begins anew with other sources", () => {
  const notes = join(testFolder(), "tests.txt");
  const passed = { passed: 3, skipped: 1, failed: [] };
  openNotes(notes, "sources");
  for (const file of ["a.test.ts", "b.test.ts", "c.test.ts"]) note(notes, file);
  note(notes, "a.test.ts", UNFINISHED);
  note(notes, "b.test.ts", UNFINISHED);
  note(notes, "a.test.ts", passed);
  // The machine stops in the middle of a word.
  appendFileSync(notes, '\n{"file":"b.te');

  openNotes(notes, "sources");
  note(notes, "d.test.ts", passed);
  expect([...readOutcomes(notes)]).toEqual([
    ["a.test.ts", passed],
    ["b.test.ts", UNFINISHED],
    ["c.test.ts", undefined],
    ["d.test.ts", passed],
  ]);

  openNotes(notes, "other sources");
  expect(readFileSync(notes, "utf8")).toBe("other sources\n");
});
