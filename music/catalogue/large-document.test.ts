import { expect, test } from "vitest";
import { parseLargeDocument } from "./large-document";

const items = [{ a: '"[{,\\' }, [1, [2]], "records", 'x\\"', null, { records: [1, 2] }, {}, []];

test.each([
  { records: items, a: 1 },
  { a: { records: [1] }, b: "records", c: "]", records: items, d: [3] },
  { records: [] },
  { records: [{}] },
  { records: { a: [1] }, b: [2] },
  { a: "without a list" },
  items,
  [],
])("the document %j is read as JSON.parse reads it", async (document) => {
  for (const indent of [undefined, 2]) {
    const { fields, items } = await parseLargeDocument(
      Buffer.from(JSON.stringify(document, null, indent)),
      "records",
    );
    const list = [...items];
    const isList = Array.isArray(document);
    expect(isList ? list : { ...fields, ...(list.length > 0 && { records: list }) }).toEqual(document);
  }
});

test.each([
  "",
  "{",
  "]",
  ",[1]",
  '{"records":[{}',
  '{"records":[{}]',
  '{"records":[{},]}',
  '{"records":[{}],}',
  "[1] 2",
])("the damaged document %j is refused", async (text) => {
  await expect(
    parseLargeDocument(Buffer.from(text), "records").then(({ items }) => [...items]),
  ).rejects.toThrow(SyntaxError);
});
