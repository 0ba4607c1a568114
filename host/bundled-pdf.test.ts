import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { openBundledPdf1604 } from "./bundled-pdf";
import { testFolder } from "./files/testing/test-folder";
import { createFakeDesktop } from "./testing/fake-desktop";

const END = "%%EOF\n";
const GOOD = `%PDF-1.4 ${END}`;
const MOST = 32 * 1024 * 1024;

/** Saves a manual of this name and content; the person chooses a place, or none. */
function open(content: string, { name = "Flyer.pdf", chosen = "", fault = "" } = {}) {
  const folder = testFolder({ [name]: content });
  const { desktop } = createFakeDesktop();
  const filePath = chosen && join(folder, chosen);
  const showSaveDialog = vi.fn(async () => ({ canceled: chosen === "", filePath }));
  const openPath = vi.fn(async () => fault);
  const result = openBundledPdf1604({
    file: join(folder, name),
    parent: desktop.createWindow({}),
    documentsPath: "/documents",
    dialog: { ...desktop.dialog, showSaveDialog },
    shell: { ...desktop.shell, openPath },
    title: "PDF speichern",
  });
  return { folder, openPath, result, showSaveDialog };
}

test.each([
  ["Kopie", "Kopie.pdf"],
  ["Kopie.txt", "Kopie.txt.pdf"],
  ["Kopie.PDF", "Kopie.PDF"],
])("a manual that is saved as %s is opened as %s", async (chosen, saved) => {
  const { folder, openPath, result, showSaveDialog } = open(GOOD, { chosen });
  expect(await result).toEqual({ saved: true, opened: true });
  expect(showSaveDialog).toHaveBeenCalledWith(
    expect.anything(),
    expect.objectContaining({ title: "PDF speichern", defaultPath: join("/documents", "Flyer.pdf") }),
  );
  expect(readFileSync(join(folder, saved), "utf8")).toBe(GOOD);
  expect(openPath).toHaveBeenCalledWith(join(folder, saved));
});

test("without a place nothing is saved, and a copy that no viewer opens stays", async () => {
  const cancelled = open(GOOD);
  expect(await cancelled.result).toEqual({ cancelled: true });
  expect(cancelled.openPath).not.toHaveBeenCalled();

  const { folder, result } = open(GOOD, { chosen: "Kopie.pdf", fault: "No viewer" });
  await expect(result).rejects.toThrow("PDF saved but the system viewer could not open it");
  expect(existsSync(join(folder, "Kopie.pdf"))).toBe(true);
});

test.each([
  ["a page", "<!doctype html>", "Flyer.pdf", "Invalid PDF contents"],
  ["an end mark too far from the end", GOOD + " ".repeat(2048), "Flyer.pdf", "Invalid PDF contents"],
  ["another ending", GOOD, "Flyer.txt", "Invalid PDF document"],
  ["seven bytes", "%PDF-1.", "Flyer.pdf", "Invalid PDF document"],
  ["a byte too much", GOOD.padEnd(MOST + 1), "Flyer.pdf", "Invalid PDF document"],
])("a file with %s is not offered", async (_, content, name, message) => {
  const { result, showSaveDialog } = open(content, { name, chosen: "Kopie.pdf" });
  await expect(result).rejects.toThrow(message);
  expect(showSaveDialog).not.toHaveBeenCalled();
});

test("the largest manual is offered", async () => {
  const content = `%PDF-${" ".repeat(MOST - 5 - END.length)}${END}`;
  expect(await open(content).result).toEqual({ cancelled: true });
});
