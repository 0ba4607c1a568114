import { expect, test } from "vitest";
import { DEFLATED, HAS_DATA_DESCRIPTOR } from "../shared/zip";
import { archive } from "./testing/test-archive";
import { zipEntries } from "./zip-entries";

/** An archive whose bytes at a distance from its end are overwritten. */
function damaged(fromEnd: number, ...bytes: number[]): Buffer {
  const whole = archive([{ data: "x" }]);
  whole.set(bytes, whole.length - fromEnd);
  return whole;
}

test("stored and deflated files are unpacked, and only the selected ones", () => {
  const text = "Ä".repeat(10_000);
  const bytes = archive(
    [
      { name: "Ordner/Größe.txt", data: text, packed: true },
      {
        name: "B",
        data: "b",
        both: { flags: HAS_DATA_DESCRIPTOR },
        local: { crc: 0, bytes: 0, packedBytes: 0 },
      },
      { name: "broken", data: "c", both: { crc: 1, bytes: 0xffffffff } },
    ],
    "made by hand",
  );
  const entries = zipEntries(bytes, (name) => name !== "broken");
  expect([...entries].map(([key, { name, data }]) => [key, name, data.toString()])).toEqual([
    ["ordner/größe.txt", "Ordner/Größe.txt", text],
    ["b", "B", "b"],
  ]);
});

const small = { data: "x" };
const bomb = { data: Buffer.alloc(2_000_000), packed: true };

test.each<[string, string, Buffer]>([
  ["21 bytes", "Ungültige Updategröße", Buffer.alloc(21)],
  ["no end record", "Keine vollständige einzelne ZIP-Datei", Buffer.alloc(70_000)],
  [
    "bytes behind the comment",
    "Keine vollständige",
    Buffer.concat([archive([small], "c"), Buffer.from("x")]),
  ],
  ["a second disk", "Keine vollständige", damaged(18, 1)],
  ["no entries", "Ungültiges ZIP-Verzeichnis", archive([])],
  ["too many entries", "Ungültiges ZIP-Verzeichnis", archive(Array(1001).fill(small))],
  ["a gap before the end record", "Ungültiges ZIP-Verzeichnis", damaged(10, 1)],
  ["one more entry announced", "ZIP-Verzeichnis beschädigt", damaged(14, 2, 0, 2, 0)],
  ["a name past the end", "ZIP-Eintrag beschädigt", damaged(22 + 51 - 28, 200)],
  ["a name that is no UTF-8", "Ungültiger ZIP-Dateiname", archive([{ name: Buffer.from([0xff]) }])],
  ["a folder", "Unsicherer Dateipfad im Update", archive([{ name: "resources/" }])],
  ["a way out", "Unsicherer Dateipfad im Update", archive([{ name: "../x" }])],
  ["encryption", "Unsicheres Updatearchiv", archive([{ ...small, both: { flags: 1 } }])],
  ["another method", "Unsicheres Updatearchiv", archive([{ ...small, both: { method: 12 } }])],
  ["a link", "Unsicheres Updatearchiv", archive([{ directory: { externalAttributes: 0xa1ff0000 } }])],
  ["names that differ in case", "Unsicheres Updatearchiv", archive([{ name: "a" }, { name: "A" }])],
  ["a packed bomb", "Unsicheres Updatearchiv", archive([bomb])],
  [
    "a local method of its own",
    "Widersprüchlicher ZIP-Dateikopf",
    archive([{ local: { method: DEFLATED } }]),
  ],
  ["no local header", "Widersprüchlicher ZIP-Dateikopf", archive([{ directory: { localOffset: 1 } }])],
  [
    "a local name of its own",
    "Widersprüchlicher ZIP-Dateiname",
    archive([{ local: { name: Buffer.from("b.txt") } }]),
  ],
  ["data past the directory", "Widersprüchlicher ZIP-Dateiname", archive([{ both: { packedBytes: 9 } }])],
  [
    "a local size of its own",
    "Widersprüchliche ZIP-Dateigröße",
    archive([{ ...small, local: { bytes: 2 } }]),
  ],
  ["no deflated data", "ZIP-Daten beschädigt", archive([{ data: "\xff\xff", both: { method: DEFLATED } }])],
  [
    "more data than announced",
    "ZIP-Daten beschädigt",
    archive([{ data: "xyz", packed: true, both: { bytes: 2 } }]),
  ],
  ["less data than announced", "ZIP-Prüfsumme stimmt nicht", archive([{ ...small, both: { bytes: 2 } }])],
  ["another checksum", "ZIP-Prüfsumme stimmt nicht", archive([{ ...small, both: { crc: 1 } }])],
  [
    "one entry fewer announced",
    "Zusätzliche ZIP-Verzeichniseinträge",
    (() => {
      const two = archive([{ name: "a" }, { name: "b" }]);
      two.set([1, 0, 1, 0], two.length - 14);
      return two;
    })(),
  ],
])("an archive with %s is refused", (_name, message, bytes) => {
  expect(() => zipEntries(bytes)).toThrow(message);
});

test("files that share bytes are refused", () => {
  const inner = archive([{ name: "inner", data: "x" }]).subarray(0, 30 + 5 + 1);
  const outer = { name: "outer", data: inner };
  const shared = { name: "inner", data: "x", directory: { localOffset: 30 + 5 } };
  expect(() => zipEntries(archive([outer, shared]))).toThrow("Überlappende ZIP-Dateien");
});
