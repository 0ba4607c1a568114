import { execFileSync } from "node:child_process";
import { mkdirSync, renameSync, symlinkSync } from "node:fs";
import { appendFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { testFolder } from "../../host/files/testing/test-folder";
import { linuxTest } from "../../host/testing/linux-test";
import { waitFor } from "../../shared/testing/wait";
import type { MusicLibraryOptions } from "../library";
import { keyPath } from "../paths";
import { sourceLibrary } from "./testing/test-library";

type MetadataReader = NonNullable<MusicLibraryOptions["metadataReader"]>;

function musicFolder(files: Record<string, string>, options: Partial<MusicLibraryOptions> = {}) {
  const folder = join(testFolder(files), "Musik");
  mkdirSync(folder, { recursive: true });
  const library = sourceLibrary(options);
  library.device.settings.primaryRoot = folder;
  library.device.approved.add(keyPath(folder));
  const open = (relativePath: string) => library.files.safeFile(library.sources.roots()[0], relativePath);
  return { folder, library, open };
}

test("a file below a music folder is found, whatever separators its path has", async () => {
  const { folder, open } = musicFolder({ "Musik/Pop/ABBA/a.mp3": "music" });
  const path = join(folder, "Pop/ABBA/a.mp3");
  expect(await open("Pop/ABBA/a.mp3")).toMatchObject({ path, stat: { size: 5 } });
  expect(await open("Pop\\ABBA\\a.mp3")).toMatchObject({ path });
});

linuxTest("nothing leads out of a music folder", async () => {
  const { folder, library, open } = musicFolder({ "Musik/Pop/a.mp3": "music", "Musik/b.mp3": "music" });
  symlinkSync(join(folder, "Pop"), join(folder, "Link"));
  symlinkSync(join(folder, "b.mp3"), join(folder, "c.mp3"));
  await expect(open("Link/a.mp3")).rejects.toMatchObject({
    code: "unsafe_source",
    message: "Symbolic music paths are not followed",
  });
  await expect(open("c.mp3")).rejects.toMatchObject({ code: "unsafe_source" });
  await expect(open("../b.mp3")).rejects.toMatchObject({ code: "invalid_path" });
  await expect(open("Pop")).rejects.toMatchObject({ code: "not_file" });
  await expect(open("Rock/a.mp3")).rejects.toMatchObject({ code: "ENOENT" });
  await expect(library.files.safeFile(undefined, "b.mp3")).rejects.toMatchObject({ code: "source_missing" });

  const moved = `${folder}-moved`;
  renameSync(folder, moved);
  await expect(open("b.mp3")).rejects.toMatchObject({ code: "ENOENT", rootUnavailable1970: true });
  symlinkSync(moved, folder);
  await expect(open("b.mp3")).rejects.toMatchObject({ message: "Unsafe music source" });
});

test("a source that isn't approved, or is switched off on the way, gives no file", async () => {
  const { folder, library, open } = musicFolder({ "Musik/a.mp3": "music" });
  library.device.approved.delete(keyPath(folder));
  await expect(open("a.mp3")).rejects.toMatchObject({ code: "unapproved" });
  library.device.approved.add(keyPath(folder));
  const opening = open("a.mp3");
  library.device.enabledProfiles3000.set(library.sources.roots()[0]?.profileId ?? "", false);
  await expect(opening).rejects.toMatchObject({ code: "source_disabled" });
});

test("a playback's budget ends every wait", async () => {
  const { folder, library } = musicFolder({ "Musik/a.mp3": "music" });
  const root = { id: "primary", path: folder, approved: true } as const;
  const late = { deadlineAt: Date.now() - 1 };
  await expect(library.files.safeFile(root, "a.mp3", late)).rejects.toMatchObject({ code: "source_timeout" });

  const stopped = new AbortController();
  // However many blocks come, they give no more time.
  const metadataReader: MetadataReader = async (_, { signal, onRead } = {}) => {
    for (;;) {
      await pause(5, undefined, signal && { signal });
      onRead?.();
    }
  };
  const { deadline, files } = musicFolder({}, { metadataReader }).library;
  const reading = files.metadata(join(folder, "a.mp3"), {
    context: { deadlineAt: Date.now() + 9000, signal: stopped.signal },
  });
  stopped.abort();
  await expect(reading).rejects.toMatchObject({ code: "source_timeout" });
  const context = { deadlineAt: Date.now() + 20 };
  await expect(files.metadata(join(folder, "a.mp3"), { context })).rejects.toMatchObject({
    code: "io_timeout",
  });
  // The reading ends too, so its folder doesn't count as one that hangs.
  await waitFor(() => deadline(folder, async () => {}));
});

test("a slow source has its whole time for each block, a silent one only once", async () => {
  const blocks = vi.fn();
  const metadataReader: MetadataReader = async (_, { onRead } = {}) => {
    for (let block = 0; block < 5; block++) {
      await pause(120);
      onRead?.();
      blocks();
    }
    return new Promise(() => {});
  };
  const { folder, library } = musicFolder({ "Musik/a.mp3": "music" }, { metadataReader, ioTimeoutMs: 400 });
  await expect(library.files.metadata(join(folder, "a.mp3"))).rejects.toMatchObject({ code: "io_timeout" });
  expect(blocks).toHaveBeenCalledTimes(5);
});

linuxTest("while a read hangs, its folder fails at once and others go on", async () => {
  const { folder, library, open } = musicFolder({ "Musik/Pop/a.mp3": "music" });
  const other = testFolder({ "b.mp3": "music" });
  await open("Pop/a.mp3");
  // Opening a pipe waits until somebody writes into it, like a file on a network drive that is gone.
  const pipe = join(folder, "Pop/pipe.mp3");
  execFileSync("mkfifo", [pipe]);
  const context = { deadlineAt: Date.now() + 400 };
  await expect(library.files.metadata(pipe, { context })).rejects.toMatchObject({ code: "io_timeout" });
  // The file itself would answer, so only the folder can have refused it.
  await expect(open("Pop/a.mp3")).rejects.toMatchObject({ code: "io_timeout" });
  expect(await library.files.metadata(join(other, "b.mp3"))).toMatchObject({ size: 5 });

  await appendFile(pipe, "");
  await waitFor(() => open("Pop/a.mp3"));
});
