/** Random evenings with an exported table: whatever somebody has typed comes in, once, and nothing else changes. */
import fc from "fast-check";
import { expect, test } from "vitest";
import { randomCases } from "../../shared/testing/random-cases";
import { evenings, spend } from "../testing/evening";

test("an evening with a table comes back as just that evening's work", async () => {
  const property = fc.asyncProperty(evenings, async (given) => {
    const { after, expected } = await spend(given);
    expect(after).toEqual(expected);
  });
  await fc.assert(property, randomCases(60));
});
