import fc from "fast-check";
import { expect, test } from "vitest";
import { takeAllSteps } from "../../../shared/steps";
import { randomCases } from "../../../shared/testing/random-cases";
import { parseJson } from "./parse-json";

const outcome = (parse: () => unknown) => {
  try {
    return { value: parse() };
  } catch {
    return "no JSON";
  }
};

test("steps read what the platform reads at once, and refuse what it refuses", () => {
  const bytes = (text: string) => Buffer.from(text);
  expect(takeAllSteps(parseJson(bytes('\uFEFF {"a":"\\u00e4"}\n')))).toEqual({ a: "ä" });
  const text = fc.oneof(
    fc.json({ stringUnit: "binary" }),
    fc.json().map((text) => JSON.stringify(JSON.parse(text), undefined, 2)),
    fc
      .array(fc.constantFrom(...'[]{},:"\\ \n\t1-.eua', "null", '"a"', '"__proto__":', "\u0001"))
      .map((parts) => parts.join("")),
  );
  const cut = fc.record({ text, from: fc.nat(30), length: fc.nat(2) });
  fc.assert(
    fc.property(cut, ({ from, length, text }) => {
      for (const some of [text, text.slice(0, from) + text.slice(from + length)]) {
        // A half of a character can't be written into a file.
        const whole = bytes(some).toString();
        expect(outcome(() => takeAllSteps(parseJson(bytes(whole))))).toEqual(
          outcome(() => JSON.parse(whole)),
        );
      }
    }),
    randomCases(2000),
  );
});
