import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { createPreparedRoutes } from "./prepared-routes";
import { createFileRecords } from "./scan/file-records";
import { testLibrary } from "./testing/library";

test("files follow the routes that were prepared for them, each list once", async () => {
  const library = testLibrary({}, { records: createFileRecords });
  const { location, record } = library.records.addFile("primary", "Alt/a.mp3");
  const copy = library.catalogue.indexLocation(record, {
    rootId: "fallback",
    relativePath: "A.mp3",
    size: 5,
  });
  Object.assign(location, { size: 5, scanned: true, available: true, mtimeMs: 1 });
  const route = (relativePath: string, size = 5, id = record.id) => ({ id, size, relativePath });
  const routes = [
    route("Pop/a.mp3"),
    route("../a.mp3"),
    route("Rock/a.mp3", 6),
    route("b.mp3"),
    route("a.mp3", 5, "x"),
  ];
  const folder = testFolder({
    "routes.json": JSON.stringify({ format: "DIZ-PRIVATE-PATH-INDEX-1970", routes }),
    "broken.json": JSON.stringify({ format: "else", routes: [] }),
  });
  const apply = createPreparedRoutes(library);
  const files = ["missing.json", "routes.json"].map((name) => join(folder, name));
  const { digest, ...counts } = await apply(files, "");
  expect(counts).toEqual({ changed: 2, matched: 2 });
  expect([location, copy].map((file) => file?.relativePath)).toEqual(["Pop/a.mp3", "Pop/a.mp3"]);
  expect(location).toMatchObject({ previousRelativePath1970: "Alt/a.mp3", scanned: false, mtimeMs: null });
  expect(await apply(files, digest)).toEqual({ digest, changed: 0, matched: 0 });
  await expect(apply([join(folder, "broken.json")], digest)).rejects.toThrow("Invalid prepared music routes");
});
