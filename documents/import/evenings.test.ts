/** Random evenings with an exported table: whatever somebody has typed comes in, once, and nothing else changes. */
import fc from "fast-check";
import { expect, test } from "vitest";
import { randomCases } from "../../shared/testing/random-cases";
import { evenings, spend } from "../testing/evening";

test("an evening with a table comes back as just that evening's work, or the cards tell what they can't know", async () => {
  const property = fc.asyncProperty(evenings, async (given) => {
    expect(await spend(given)).toEqual([]);
  });
  await fc.assert(property, randomCases(100));
});
