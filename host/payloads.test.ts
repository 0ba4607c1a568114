import { randomBytes } from "node:crypto";
import { deflateRawSync } from "node:zlib";
import { describe, expect, test } from "vitest";
import { encodeBase64 } from "./files/text-bytes";
import {
  binaryBlocks,
  binaryPayload,
  inflateXlsx1010,
  printPayload,
  safeFilename,
  textPayload,
} from "./payloads";

test.each([
  ["C:\\Daten\\Liste?.csv", "Liste_.csv"],
  ["../../Autostart/a.cmd", "a.cmd"],
  ["con.txt", "Ersatz"],
  ["Lpt1", "Ersatz"],
  ["Console.txt", "Console.txt"],
  ["...", "Ersatz"],
  ["", "Ersatz"],
  [undefined, "Ersatz"],
  ['a\u0000b\n<c>|d*"e:f', "a_b__c__d__e_f"],
  [`${"x".repeat(158)}. ${"y".repeat(40)}`, "x".repeat(158)],
  [`${"x".repeat(159)}😀.txt`, "x".repeat(159)],
])("the file name of %j is %j", (value, name) => {
  expect(safeFilename(value, "Ersatz")).toBe(name);
});

test("text is measured in UTF-8 bytes", () => {
  expect(textPayload("äöü", 6)).toBe("äöü");
  expect(() => textPayload("äöü", 5)).toThrow("Data exceeds limit");
  expect(() => textPayload(7, 5)).toThrow("Data exceeds limit");
});

describe("binary data", () => {
  test("comes as canonical base64 up to the limit", () => {
    expect([...binaryPayload("QQ==")]).toEqual([65]);
    expect(binaryPayload("QUJD", 3).toString()).toBe("ABC");
  });

  test.each([["QR=="], ["QQ"], ["_-8="], ["QU\nJD"], ["QQ==QQ=="], ["QUJDRA=="], [undefined]])(
    "%j is refused where three bytes are allowed",
    (value) => {
      expect(() => binaryPayload(value, 3)).toThrow("Invalid binary data");
    },
  );

  test("of a large file comes in parts, of which only the last may be padded", async () => {
    const bytes = randomBytes(1_600_001);
    const parts = await encodeBase64(bytes);
    expect(parts).toHaveLength(3);
    expect(Buffer.concat(await binaryBlocks(parts)).equals(bytes)).toBe(true);
    await expect(binaryBlocks(parts, bytes.length - 1)).rejects.toThrow("Invalid binary data");
    await expect(binaryBlocks(["QQ==", "QUJD"])).rejects.toThrow("Invalid binary data");
    await expect(binaryBlocks(7)).rejects.toThrow("Invalid binary data");
  });
});

describe("a workbook member", () => {
  const content = Buffer.from("<worksheet/>".repeat(100));
  const deflated = deflateRawSync(content);
  const base64 = deflated.toString("base64");

  test("is inflated to exactly the expected size", () => {
    expect(Buffer.from(inflateXlsx1010(base64, content.length), "base64").equals(content)).toBe(true);
    expect(inflateXlsx1010(deflateRawSync("").toString("base64"), 0)).toBe("");
  });

  test.each([
    ["a size that is too small", base64, content.length - 1, /./],
    ["a size that is too large", base64, content.length + 1, "Invalid XLSX member"],
    [
      "bytes behind the member",
      Buffer.concat([deflated, Buffer.of(0)]).toString("base64"),
      content.length,
      "Invalid XLSX member",
    ],
    ["a member that is cut off", deflated.subarray(0, -3).toString("base64"), content.length, /./],
    ["nothing", "", 0, /./],
    ["a size over 24 MiB", base64, 25_165_825, "Invalid XLSX size"],
    ["a size that is no number", base64, "12", "Invalid XLSX size"],
    ["other text", "%%%%", 1, "Invalid binary data"],
  ])("is refused with %s", (_, member, expected, message) => {
    expect(() => inflateXlsx1010(member, expected)).toThrow(message);
  });
});

describe("a print request", () => {
  const request = { html: "<p>", title: "AC/DC: live?", orientation: "landscape", requestId: "p1" };

  test("keeps the whole title, made safe as a file name", () => {
    expect(printPayload(request)).toEqual({ ...request, title: "AC_DC_ live_" });
    expect(printPayload({ ...request, title: null, orientation: "Landscape" })).toEqual({
      ...request,
      title: "Klangfach",
      orientation: "portrait",
    });
  });

  test("is limited in its UTF-8 size", () => {
    const largest = "ü".repeat(8 * 1024 * 1024);
    expect(printPayload({ ...request, html: largest }).html).toBe(largest);
    expect(() => printPayload({ ...request, html: `${largest}.` })).toThrow("Data exceeds limit");
    expect(() => printPayload({ ...request, requestId: "x".repeat(161) })).toThrow("Data exceeds limit");
    expect(() => printPayload(null)).toThrow("Invalid print request");
  });
});
