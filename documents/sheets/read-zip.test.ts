import { afterEach, expect, test, vi } from "vitest";
import {
  crc32,
  DEFLATED,
  directoryHeader,
  endRecord,
  HAS_DATA_DESCRIPTOR,
  localHeader,
  STORED,
  type WrittenEntry,
} from "../../shared/zip";
import { readZip } from "./read-zip";
import { writeZip } from "./write-zip";

const text = (value: string) => new TextEncoder().encode(value);

async function deflate(data: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const packed = new Blob([data]).stream().pipeThrough(new CompressionStream("deflate-raw"));
  return new Uint8Array(await new Response(packed).arrayBuffer());
}

interface Part {
  name?: string;
  data?: Uint8Array<ArrayBuffer>;
  /** What the headers say in place of the truth. */
  says?: Partial<WrittenEntry>;
  localSays?: Partial<WrittenEntry>;
  offset?: number;
}

/** An archive as somebody else, or somebody with bad intentions, may write it. */
function archive(parts: Part[], { after = "", entries = parts.length } = {}): Uint8Array<ArrayBuffer> {
  const written: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  const length = (list: Uint8Array[]) => list.reduce((sum, piece) => sum + piece.length, 0);
  for (const { name = "a.xml", data = text("abc"), says, localSays, offset } of parts) {
    const entry: WrittenEntry = {
      name: text(name),
      flags: 0,
      method: STORED,
      crc: crc32(data),
      packedBytes: data.length,
      bytes: data.length,
      ...says,
    };
    directory.push(directoryHeader(entry, offset ?? length(written)));
    written.push(localHeader({ ...entry, ...localSays }), data);
  }
  const end = endRecord(entries, length(directory), length(written));
  const all = [...written, ...directory, end, text(after)];
  const bytes = new Uint8Array(length(all));
  let place = 0;
  for (const piece of all) {
    bytes.set(piece, place);
    place += piece.length;
  }
  return bytes;
}

const packed = await deflate(text("abc".repeat(1000)));
const deflated = { method: DEFLATED, crc: crc32(text("abc".repeat(1000))), bytes: 3000 };

test("what is written comes back, and so do packed parts, folders and parts whose sizes stand behind them", async () => {
  const parts = new Map([
    ["[Content_Types].xml", "ä"],
    ["xl/", ""],
    ["xl/a b.xml", "<a/>"],
  ]);
  const back = await readZip(await writeZip(parts));
  expect([...back].map(([path, bytes]) => [path, new TextDecoder().decode(bytes)])).toEqual([...parts]);
  const flags = HAS_DATA_DESCRIPTOR;
  const others = archive([
    { name: "packed", data: packed, says: deflated },
    {
      name: "streamed",
      data: packed,
      says: { ...deflated, flags },
      localSays: { crc: 0, packedBytes: 0, bytes: 0 },
    },
  ]);
  expect([...(await readZip(others)).values()].map(({ length }) => length)).toEqual([3000, 3000]);
});

const bomb = await deflate(new Uint8Array(5_000_000));

test.each<[name: string, bytes: Uint8Array<ArrayBuffer>, message: string]>([
  ["no archive", text("PK"), "Ungültige oder zu große XLSX-Datei"],
  ["bytes behind the end", archive([{}], { after: "x" }), "XLSX-ZIP-Abschluss fehlt"],
  ["no parts", archive([]), "Nicht unterstützte XLSX-ZIP-Struktur"],
  ["fewer parts than announced", archive([{}], { entries: 2 }), "XLSX-Verzeichnis beschädigt"],
  [
    "more parts than announced",
    archive([{}, { name: "b" }], { entries: 1 }),
    "XLSX-Verzeichnisgröße stimmt nicht",
  ],
  ["an encrypted part", archive([{ says: { flags: 1 } }]), "Unsichere XLSX-ZIP-Datei"],
  ["another compression", archive([{ says: { method: 12 } }]), "Unsichere XLSX-ZIP-Datei"],
  ["a part of 25 MiB", archive([{ says: { bytes: 25 << 20 } }]), "Unsichere XLSX-ZIP-Datei"],
  [
    "many parts of 24 MiB",
    archive(
      ["a", "b", "c", "d", "e"].map((name) => ({
        name,
        data: bomb,
        says: { method: DEFLATED, bytes: 24 << 20 },
      })),
    ),
    "XLSX-Größenprüfung fehlgeschlagen",
  ],
  ["a path out of the archive", archive([{ name: "../a" }]), "Ungültiger oder doppelter XLSX-Dateipfad"],
  ["a path from the root", archive([{ name: "/a" }]), "Ungültiger oder doppelter XLSX-Dateipfad"],
  ["a repeated path", archive([{}, {}]), "Ungültiger oder doppelter XLSX-Dateipfad"],
  ["headers that differ", archive([{ localSays: { method: DEFLATED } }]), "XLSX-Dateikopf stimmt nicht"],
  ["names that differ", archive([{ localSays: { name: text("b.xml") } }]), "XLSX-Dateigrenze stimmt nicht"],
  ["sizes that differ", archive([{ localSays: { bytes: 4 } }]), "XLSX-Dateigröße stimmt nicht"],
  [
    "parts inside of parts",
    archive([
      { name: "outer", data: archive([{ name: "inner" }]) },
      { name: "inner", offset: 35 },
    ]),
    "Überlappende XLSX-Dateien",
  ],
  ["damaged content", archive([{ says: { crc: 1 } }]), "XLSX-Prüfsumme stimmt nicht"],
  ["damaged packed content", archive([{ says: { method: DEFLATED } }]), "XLSX-Prüfsumme stimmt nicht"],
  [
    "a part that unpacks to more",
    archive([{ data: bomb, says: { method: DEFLATED, bytes: 10 } }]),
    "XLSX-Entpackgrenze überschritten",
  ],
  [
    "a part that unpacks to less",
    archive([{ data: packed, says: { ...deflated, bytes: 3001 } }]),
    "XLSX-Größenprüfung fehlgeschlagen",
  ],
])("%s is refused", async (_, bytes, message) => {
  await expect(readZip(bytes)).rejects.toThrow(message);
});

afterEach(() => vi.unstubAllGlobals());

test("where the page can't unpack, the host does, and its answer is checked as well", async () => {
  vi.stubGlobal("DecompressionStream", undefined);
  const bytes = archive([{ data: packed, says: deflated }]);
  await expect(readZip(bytes)).rejects.toThrow(
    "Diese WebView kann komprimierte XLSX-Dateien noch nicht lesen.",
  );
  const unpacked = await readZip(bytes, (_, size) => text("abc".repeat(size / 3)));
  expect(unpacked.get("a.xml")).toHaveLength(3000);
  await expect(readZip(bytes, () => new Uint8Array(3000))).rejects.toThrow("XLSX-Prüfsumme stimmt nicht");
});
