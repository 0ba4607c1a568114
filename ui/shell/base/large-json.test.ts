/*
 * Writes a document in pieces, reads it back through a real worker, and holds both ways against
 * the built-in JSON functions. Large texts are compared as booleans, so that a failure doesn't
 * print megabytes.
 */
import { expect, test } from "vitest";
import { joinText } from "../../../shared/long-text";
import { createJsonParser, stringifyLarge } from "./large-json";

const parseJson = createJsonParser(
  () => new Worker(new URL("./json-worker.ts", import.meta.url), { type: "module" }),
);

test("a large document is written and read as JSON does it", async () => {
  // The albums alone make over two million characters, enough for the worker. Lists and objects
  // with more than 50 entries travel in parts: 400 albums make eight, 120 releases make three.
  const document = {
    format: "Klangfach",
    absent: undefined,
    albums: Array.from({ length: 400 }, (_, id) => ({ id, text: "ä\n".repeat(2000), none: undefined })),
    10: "number",
    empty: [],
    nothing: {},
    releases: Object.fromEntries(Array.from({ length: 120 }, (_, id) => [`id ${id}`, [id, null]])),
  };
  const pieces: string[] = [];
  const parts = await stringifyLarge(document, (piece) => pieces.push(piece));
  const text = joinText(parts);
  expect(text === JSON.stringify(document)).toBe(true);
  expect(pieces.join("") === text).toBe(true);
  for (const whole of [text, parts]) {
    const value = await parseJson(whole);
    expect(JSON.stringify(value) === text).toBe(true);
  }

  // A member with this name must not become the prototype, through which it could be read unchecked.
  const proto = `{"__proto__":${JSON.stringify(Array(100).fill(0))},"a":"${"x".repeat(1_000_000)}"}`;
  expect(Object.keys((await parseJson(proto)) as object)).toEqual(["__proto__", "a"]);
  // Without its last brace the text is still large and fails in the worker; the short one after it
  // fails in the page. Both must give the same type of error.
  await expect(parseJson(text.slice(0, -1))).rejects.toThrow(SyntaxError);
  await expect(parseJson("{")).rejects.toThrow(SyntaxError);
});
