import { expect, test } from "vitest";
import { createBusyFlags, runAlone } from "./busy-flags";

test("A second export fails at once and leaves the first alone", async () => {
  const flags = createBusyFlags();
  const exportFile = (write: () => Promise<string>) =>
    runAlone(flags, "fileOutputBusy", () => new Error("Dateiausgabe läuft bereits"), write);
  const first = exportFile(async () => {
    await expect(exportFile(async () => "second")).rejects.toThrow("Dateiausgabe läuft bereits");
    return `${flags.fileOutputBusy} ${flags.filePickerBusy}`;
  });
  expect(await first).toBe("true false");

  const failing = exportFile(async () => {
    throw new Error("Datei nicht gespeichert");
  });
  await expect(failing).rejects.toThrow("Datei nicht gespeichert");
  expect(await exportFile(async () => "third")).toBe("third");
});
