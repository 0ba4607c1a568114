import { expect, test } from "vitest";
import { base64ToBytes, bytesToBase64 } from "./base64";

test("Bytes survive the way through base64 and back, whatever their number", () => {
  for (const size of [0, 1, 2, 3, 32_768, 70_001]) {
    const bytes = Uint8Array.from({ length: size }, (_, index) => (index * 31) % 256);
    const text = bytesToBase64(bytes);
    expect(text).toBe(Buffer.from(bytes).toString("base64"));
    expect(Buffer.compare(base64ToBytes(text), bytes)).toBe(0);
  }
});

test("What isn't exactly base64 is refused", () => {
  const texts = ["AAAA\n", "AA\nA", "AA A", "AAA", "AA=", "A===", "====", "AA==AAAA", "AA-_", "A"];
  for (const text of texts) expect(() => base64ToBytes(text), text).toThrow("Ungültige Binärdatei");
});

test("Files above 60 MiB are refused before they are decoded", () => {
  const mebibytes = (count: number) => "A".repeat(count * 1024 * 1024);
  expect(() => base64ToBytes(`${mebibytes(80)}AA==`)).toThrow("Datei ist zu groß");
  expect(() => base64ToBytes(`${mebibytes(84)}AAAA`)).toThrow("Ungültige Binärdatei");
});
