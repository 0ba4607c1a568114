import { expect, test } from "vitest";
import { createStateDatabase } from "./state-database";

const FULL = "Der Speicherplatz reicht nicht aus. Es wurde nichts geändert.";

// As the browser words them; the first is its own limit, the others were seen on disks without room.
test.each([
  ["QuotaExceededError", "", FULL],
  ["DataError", "Failed to write blobs (IOError)", FULL],
  ["UnknownError", "Connection is closing because of: IO error: .../000003.log: FILE_ERROR_NO_SPACE", FULL],
  ["UnknownError", "Internal error", "Speichern abgebrochen"],
])("a write that ends with %s: %s tells the user what is wrong", async (name, message, told) => {
  const fail = () => Promise.reject(new DOMException(message, name));
  await expect(createStateDatabase("state-test").write(fail, "Speichern abgebrochen")).rejects.toThrow(told);
});
