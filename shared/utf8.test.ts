import { expect, test } from "vitest";
import { utf8Bytes, utf8Length } from "./utf8";

test("long texts become the bytes of their file, whatever stands where a part ends", () => {
  const texts = ["", "ab", "Größe 5 €", "\ud83c", `x${"🎵".repeat(50_000)}`, "Ωδή".repeat(40_000)];
  for (const text of [...texts, [texts[4], texts[5]].map(String)]) {
    const bytes = new TextEncoder().encode([text].flat().join(""));
    expect(utf8Length(text)).toBe(bytes.length);
    expect(Buffer.compare(utf8Bytes(text), bytes)).toBe(0);
  }
});
