import { expect, test } from "vitest";
import { readLargeDocument } from "./large-document";

/** Reads a text that comes in chunks of so many bytes. */
async function read(text: string, chunkBytes: number) {
  async function* chunks() {
    const bytes = Buffer.from(text);
    for (let at = 0; at < bytes.length; at += chunkBytes) yield bytes.subarray(at, at + chunkBytes);
  }
  const { items, rest } = readLargeDocument(chunks(), "records");
  const list: unknown[] = [];
  for await (const some of items) list.push(...some);
  return { list, rest: rest() };
}

const items = [{ a: '"[{,\\' }, [1, [2]], "records", 'x\\"', null, { records: [1, 2] }, {}, [], "Größe 東京"];

test.each([
  { records: items, a: 1 },
  { a: { records: [1] }, b: "records", 'c"]': "]\\", records: items, d: [3] },
  { records: [] },
  { records: [{}] },
  { records: { a: [1] }, b: [2] },
  { a: "without a list" },
  items,
  [],
])("the document %j is read as JSON.parse reads it", async (document) => {
  const isList = Array.isArray(document);
  const plain = JSON.stringify(document);
  const inLines = plain.replace(/(?<=\]|\}|\d),(?=[[{])/g, ",\n");
  for (const text of [plain, inLines, JSON.stringify(document, null, 2)]) {
    for (const chunkBytes of [1, 2, 7, 1000]) {
      const { list, rest } = await read(text, chunkBytes);
      const whole = isList ? list : { ...(rest as object), ...(list.length > 0 && { records: list }) };
      expect(whole).toEqual(document);
    }
  }
});

test.each([
  "",
  "{",
  "]",
  ",[1]",
  "[,]",
  "[1",
  '{"records":[{}',
  '{"records":[{}]',
  '{"records":[{},]}',
  '{"records":[{}],}',
  "[1] 2",
])("the damaged document %j is refused", async (text) => {
  for (const chunkBytes of [1, 1000]) await expect(read(text, chunkBytes)).rejects.toThrow(SyntaxError);
});
