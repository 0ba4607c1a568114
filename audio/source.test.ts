import { expect, test } from "vitest";
import { createReader } from "./source";

const bytes = Buffer.from(Uint32Array.from({ length: 250_000 }, (_, number) => number).buffer);

test("small pieces come without waiting while the window holds them", async () => {
  const reads: [position: number, length: number][] = [];
  let available = bytes.length;
  const source = createReader(
    {
      // Gives half of what it could, as a network may.
      async read(target, offset, length, position) {
        reads.push([position, length]);
        const half = Math.ceil(Math.max(0, Math.min(length, available - position)) / 2);
        return { bytesRead: bytes.copy(target, offset, position, position + half) };
      },
    },
    bytes.length,
  );
  const first = source.at(1000, 4);
  expect(first).toBeInstanceOf(Promise);
  expect(await first).toEqual(bytes.subarray(1000, 1004));
  expect(reads[0]).toEqual([1000, 256 * 1024]);
  const readsOfWindow = reads.length;
  for (let position = 1000; position < 1000 + 256 * 1024; position += 4096) {
    expect(source.at(position, 4096)).toEqual(bytes.subarray(position, position + 4096));
  }
  expect(reads.length).toBe(readsOfWindow);

  expect(bytes.subarray(500, 300_500).equals(await source.at(500, 300_000))).toBe(true);
  expect(source.at(1000, 4)).toEqual(bytes.subarray(1000, 1004));
  expect(await source.at(bytes.length - 3, 10)).toEqual(bytes.subarray(-3));
  expect(await source.at(bytes.length, 10)).toEqual(Buffer.alloc(0));

  available = 600_000;
  expect(await source.at(599_990, 100)).toEqual(bytes.subarray(599_990, 600_000));
  for (const [position, length] of [
    [-1, 4],
    [0.5, 4],
    [0, -1],
    [0, 1024 * 1024 + 1],
  ] as const) {
    expect(() => source.at(position, length)).toThrow("Invalid bounded music read");
  }
});
