/*
 * Runs three looks side by side; the one that never settles ends only through the real one-second
 * limit.
 */
import { expect, test } from "vitest";
import { isThere } from "./is-there";

test("a folder that never answers isn't there", async () => {
  const looks = [async () => {}, () => Promise.reject(new Error("gone")), () => new Promise(() => {})];
  expect(await Promise.all(looks.map((look) => isThere("M:\\Musik", look)))).toEqual([true, false, false]);
});
