import { afterEach, expect, test, vi } from "vitest";
import { type BridgeEvents, type KFNative, PAGE_TEXT } from "../../../shared/bridge";
import { createLongTexts, joinText, type LongText } from "../../../shared/long-text";
import { waitUntil } from "../../../shared/testing/wait";
import { createBusyFlags } from "./busy-flags";
import { createFileTransfer, utf8ByteLength } from "./file-transfer";

afterEach(() => {
  delete window.KFNative;
});

function answer<Name extends keyof BridgeEvents>(name: Name, detail: BridgeEvents[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

test("one file at a time is saved, and a failure leaves the way free for the next", async () => {
  const { exportTextFile, exportBinaryFile } = createFileTransfer(createBusyFlags());
  const exportFile = vi.fn<KFNative["exportFile"]>();
  const exportFileBytes = vi.fn<KFNative["exportFileBytes"]>();
  window.KFNative = { exportFile, exportFileBytes };

  const first = exportTextFile("Liste.csv", "ä", "text/csv");
  await expect(exportBinaryFile("Liste.xlsx", new Uint8Array(3), "")).rejects.toThrow(
    "Dateiausgabe läuft bereits",
  );
  await waitUntil(() => exportFile.mock.calls.length === 1);
  answer("kf-export", { success: false, error: "aborted" });
  await expect(first).rejects.toThrow("aborted");

  const held = exportTextFile("Liste.csv", "ä", "text/csv");
  await waitUntil(() => exportFile.mock.calls.length === 2);
  answer("kf-export", { success: false, error: "Datei nicht gespeichert", advice: "Close it." });
  await expect(held).rejects.toThrow("Datei nicht gespeichert\nClose it.");

  const second = exportBinaryFile("Liste.xlsx", new Uint8Array(3), "application/zip");
  await waitUntil(() => exportFileBytes.mock.calls.length === 1);
  answer("kf-export", { success: true, name: "Liste.xlsx" });
  await second;
  expect([exportFile.mock.calls, exportFileBytes.mock.calls]).toEqual([
    Array(2).fill(["Liste.csv", "ä", "text/csv"]),
    [["Liste.xlsx", "AAAA", "application/zip"]],
  ]);

  exportFile.mockImplementationOnce(() => {
    throw new Error("lost");
  });
  await expect(exportTextFile("a", "", "")).rejects.toThrow("lost");
  await expect(exportTextFile("a", "\ud83c", "")).rejects.toThrow("Ungültiger Unicode-Text");
  await expect(exportBinaryFile("a", new Uint8Array(62914561), "")).rejects.toThrow("Datei ist zu groß");
  delete window.KFNative.exportFileBytes;
  await expect(exportBinaryFile("a", new Uint8Array(), "")).rejects.toThrow(
    "Binäre Dateiausgabe ist nicht verfügbar.",
  );
});

test("a long text goes ahead of its name, and comes back as it was", async () => {
  const { exportTextFile, pickFileContent } = createFileTransfer(createBusyFlags());
  const host = createLongTexts();
  const parts = ["a\u{1f3b5}".repeat(400_000), "ä".repeat(10)];
  const take = ({ detail }: Event & { detail?: string }) => host.take(detail ?? "");
  window.addEventListener(PAGE_TEXT, take);
  let saved: unknown;
  window.KFNative = {
    exportFile(_name, content) {
      saved = host.claim(content);
      answer("kf-export", { success: true, name: "" });
    },
    importFile: () => answer("kf-import", { name: "", content: parts }),
  };
  await exportTextFile("a", parts, "");
  window.removeEventListener(PAGE_TEXT, take);
  expect(joinText(saved as LongText) === parts.join("")).toBe(true);
  expect((await pickFileContent()).content).toBe(parts);
  await expect(exportTextFile("a", ["a", "\ud83c"], "")).rejects.toThrow("Ungültiger Unicode-Text");
});

test("a picked file comes with its text or its bytes", async () => {
  const { pickFileContent } = createFileTransfer(createBusyFlags());
  const importFile = vi.fn<KFNative["importFile"]>();
  window.KFNative = { importFile };

  const closed = pickFileContent();
  await expect(pickFileContent()).rejects.toThrow("Dateiauswahl läuft bereits");
  answer("kf-import-error", { message: "aborted" });
  await expect(closed).rejects.toThrow("aborted");

  const text = pickFileContent();
  answer("kf-import", { name: "", content: "\ufeff{}" });
  expect(await text).toEqual({ name: "Sicherung.json", content: "\ufeff{}" });
  const sheet = pickFileContent();
  answer("kf-import", { name: "Liste.xlsx", content: "", base64: "AAAA" });
  expect(await sheet).toEqual({ name: "Liste.xlsx", content: "", base64: "AAAA" });
});

test("a text is as long as its file", () => {
  for (const text of ["", "abc", "äöü", "€", "🎵", "Größe 5 € 🎵"]) {
    expect(utf8ByteLength(text)).toBe(new TextEncoder().encode(text).length);
  }
  for (const text of ["\ud83c", "\ud83cx", "\udfb5"]) {
    expect(() => utf8ByteLength(text)).toThrow("Ungültiger Unicode-Text");
  }
  expect(utf8ByteLength("a€", 4)).toBe(4);
  expect(() => utf8ByteLength("a€b", 4)).toThrow("Textdatei ist größer als 256 MiB");
});
