import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { createMusicWishes120 } from "./wishes";

const FILE = "music-wishes-120.json";

function createWishes(dataPath: string, aliases: Record<string, string> = {}) {
  const records = new Map(
    ["a", "b", "c"].map((id) => [id, { title: `Title ${id}`, artist: `Artist ${id}` }]),
  );
  let time = 0;
  const wishes = createMusicWishes120({
    dataPath,
    findRecord: (id) => records.get(id),
    canonical: (id) => aliases[id] ?? id,
    now: () => ++time,
  });
  const add = (id: string, click: string = randomUUID()) => wishes.request({ operation: "add", id, click });
  const list = (offset?: unknown) => wishes.request({ operation: "list", offset });
  return { add, list, recordIds: wishes.recordIds, request: wishes.request };
}

test("each click counts once, and the most wished and latest come first", async () => {
  const folder = testFolder();
  const { add, list } = createWishes(folder);
  const click = randomUUID();
  expect(await Promise.all([add("a", click), add("a", click), add("b"), add("c"), add("c")])).toEqual([
    { id: "a", count: 1 },
    { id: "a", count: 1 },
    { id: "b", count: 1 },
    { id: "c", count: 1 },
    { id: "c", count: 2 },
  ]);
  const entries = [
    { id: "c", count: 2, title: "Title c", artist: "Artist c", updatedAt: 4 },
    { id: "b", count: 1, title: "Title b", artist: "Artist b", updatedAt: 2 },
    { id: "a", count: 1, title: "Title a", artist: "Artist a", updatedAt: 1 },
  ];
  expect(await list()).toEqual({ entries, total: 3 });
  expect(await createWishes(folder).list()).toEqual({ entries, total: 3 });
  expect(await createWishes(folder, { c: "a" }).list()).toEqual({
    entries: [{ ...entries[2], count: 3, updatedAt: 4 }, entries[1]],
    total: 2,
  });
});

test("pages have forty entries, also of titles that have gone", async () => {
  const gone = Array.from({ length: 50 }, (_, number) => ({
    id: `gone${number}`,
    count: 1,
    title: "Gone",
    artist: "",
    updatedAt: number,
  }));
  const folder = testFolder({ [FILE]: JSON.stringify({ format: 1, entries: gone, recent: [] }) });
  const { add, list } = createWishes(folder);
  expect(await list(45)).toEqual({ entries: gone.slice(0, 5).reverse(), total: 50 });
  expect(await list(-3)).toEqual({ entries: gone.slice(10).reverse(), total: 50 });
  await expect(add("gone1")).rejects.toMatchObject({ code: "not_found" });
});

test("a damaged file is never overwritten, and a failed write loses no click", async () => {
  const damaged = testFolder({ [FILE]: '{"format":2}', [`${FILE}.0123456789abcdef.tmp`]: "{" });
  const wishes = createWishes(damaged);
  await expect(wishes.add("a")).rejects.toMatchObject({ code: "invalid_wishes" });
  expect(readFileSync(join(damaged, FILE), "utf8")).toBe('{"format":2}');
  writeFileSync(join(damaged, FILE), '{"format":1,"entries":[],"recent":[]}');
  expect(await wishes.recordIds()).toEqual([]);
  expect(await wishes.add("a")).toEqual({ id: "a", count: 1 });
  expect(await wishes.recordIds()).toEqual(["a"]);
  expect(readdirSync(damaged)).toEqual([FILE]);
  await expect(wishes.request({ operation: "add", id: "a", click: "1" })).rejects.toMatchObject({
    code: "invalid_wish",
  });

  const missing = join(testFolder(), "missing");
  const click = randomUUID();
  const unwritable = createWishes(missing);
  await expect(unwritable.add("a", click)).rejects.toThrow();
  expect(await unwritable.list()).toEqual({ entries: [], total: 0 });
});
