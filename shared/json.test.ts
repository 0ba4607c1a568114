import { expect, test } from "vitest";
import { canonicalJson, sameValue, sortedKeyJson } from "./json";

test.each<
  [what: string, first: unknown, second: unknown, equal: { field: boolean; sent: boolean; stored: boolean }]
>([
  ["the order of keys", { a: 1, b: [2] }, { b: [2], a: 1 }, { field: true, sent: true, stored: true }],
  [
    "an absent member and none",
    { a: 1, b: undefined },
    { a: 1 },
    { field: false, sent: false, stored: true },
  ],
  ["an absent member and null", { a: undefined }, { a: null }, { field: false, sent: true, stored: false }],
  ["an absent value and null", undefined, null, { field: false, sent: true, stored: false }],
  ["an absent item and null", [undefined], [null], { field: false, sent: true, stored: true }],
  ["no number and null", Number.NaN, null, { field: true, sent: true, stored: true }],
  ["a function and none", { a: () => 1 }, {}, { field: false, sent: false, stored: true }],
  ["zero and false", 0, false, { field: false, sent: false, stored: false }],
  ["a number and its text", 1, "1", { field: false, sent: false, stored: false }],
  ["an empty list and an empty object", [], {}, { field: false, sent: false, stored: false }],
  ["lists of two lengths", [1, 2], [1, 2, 3], { field: false, sent: false, stored: false }],
  ["an inherited member", { toString: null }, { a: null }, { field: false, sent: false, stored: false }],
])("The three equalities compare %s", (_, first, second, equal) => {
  expect({
    field: sortedKeyJson(first) === sortedKeyJson(second),
    sent: canonicalJson(first) === canonicalJson(second),
    stored: sameValue(first, second) && sameValue(second, first),
  }).toEqual(equal);
});

test("Canonical JSON is exactly one text", () => {
  const value = JSON.parse(
    `{"b": [1e21, 1.5e-7, -0, 0.1], "a": "\\u001f\\ud800\\n é/", "10": true, "9": null, "__proto__": {}}`,
  );
  expect(canonicalJson({ ...value, c: Object.assign([], { 1: 2 }) })).toBe(
    `{"10":true,"9":null,"__proto__":{},"a":"\\u001f\\ud800\\n é/","b":[1e+21,1.5e-7,0,0.1],"c":[null,2]}`,
  );
});

test("Values nested ten thousand deep are compared", () => {
  const nested = () => {
    let value: unknown = "core";
    for (let depth = 0; depth < 10_000; depth += 1) value = depth % 2 === 0 ? [value] : { value };
    return value;
  };
  expect(sameValue(nested(), nested())).toBe(true);
  expect(sameValue(nested(), [nested()])).toBe(false);
});
