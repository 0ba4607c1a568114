import { afterEach, expect, test } from "vitest";
import { createDatabase, readStored, settled, writeStored } from "./storage";

const options = { name: "storage-test", version: 1, store: "state" };
afterEach(() => {
  localStorage.clear();
  return settled(indexedDB.deleteDatabase(options.name));
});

test("a text that doesn't fit is refused without a throw, and the old one stays", () => {
  expect(writeStored("key", "small")).toBe(true);
  expect(writeStored("key", "x".repeat(6_000_000))).toBe(false);
  expect([readStored("key"), readStored("other")]).toEqual(["small", null]);
});

test("a write happens whole or not at all", async () => {
  const database = createDatabase(options);
  const read = () => database.read((store) => settled(store.getAll()));
  await database.write(async (store) => {
    const count = (await settled<number | undefined>(store.get("count"))) ?? 0;
    store.put(count + 1, "count");
  });

  const refused = new Error("refused");
  const failures = [
    database.write(async (store) => {
      await settled(store.put(2, "count"));
      throw refused;
    }),
    database.write((store) => {
      store.put(3, "count");
      store.add(4, "count");
    }),
  ];
  await expect(failures[0]).rejects.toBe(refused);
  await expect(failures[1]).rejects.toMatchObject({ name: "ConstraintError" });
  expect(await read()).toEqual([1]);
});

test("a connection that was given up for somebody else is opened anew", async () => {
  const database = createDatabase(options);
  const [first, same] = await Promise.all([database.open(), database.open()]);
  await settled(indexedDB.deleteDatabase(options.name));
  const next = await database.open();
  expect({ shared: first === same, anew: next !== first }).toEqual({ shared: true, anew: true });
  expect(await database.read((store) => settled(store.count()))).toBe(0);
});
