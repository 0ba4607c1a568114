import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { errorCode } from "../shared/errors";
import type { MusicLocation1500, MusicRecord1500, MusicSourceId } from "../shared/music";
import type { OwnedCloud } from "./share/contract";
import { testLibrary } from "./testing/library";

test("a folder that hangs fails at once until it answers, and other folders go on", async () => {
  const { deadline } = testLibrary({ ioTimeoutMs: 20 });
  let answer = (_value: string) => {};
  const hanging = new Promise<string>((resolve) => {
    answer = resolve;
  });
  let tries = 0;
  const use = (folder: string, operation = async () => "done") =>
    deadline(folder, () => {
      tries++;
      return operation();
    }).catch(errorCode);
  expect(await use("/nas", () => hanging)).toBe("io_timeout");
  expect([await use("/nas"), await use("/local"), tries]).toEqual(["io_timeout", "done", 2]);
  answer("late");
  await pause();
  expect(await use("/nas")).toBe("done");
});

test("whoever leaves a drive that doesn't answer is free at once; the next one waits for its first answer", async () => {
  const { deadline } = testLibrary();
  let answer = () => {};
  const starts: string[] = [];
  const use = (folder: string, name: string, signal?: AbortSignal) =>
    deadline(
      folder,
      async () => {
        starts.push(name);
        if (name === "first") await new Promise<void>((resolve) => (answer = resolve));
        return name;
      },
      undefined,
      signal,
    );
  const left = new AbortController();
  const first = use("/nas", "first", left.signal);
  left.abort(new Error("left"));
  await expect(first).rejects.toThrow("left");
  const second = use("/nas", "second");
  expect(await use("/local", "other")).toBe("other");
  expect(starts).toEqual(["first", "other"]);
  answer();
  expect(await second).toBe("second");
});

test("a file operation gets what is left of its budget", () => {
  const { sourceMs } = testLibrary();
  expect(sourceMs()).toBe(12_000);
  expect(sourceMs({ deadlineAt: Date.now() + 60_000 })).toBe(12_000);
  expect(sourceMs({ deadlineAt: Date.now() + 300 })).toBeLessThanOrEqual(300);
  for (const context of [
    { deadlineAt: Date.now() - 1 },
    { deadlineAt: Date.now() + 300, signal: AbortSignal.abort() },
  ]) {
    expect(() => sourceMs(context)).toThrow("Music source resolution timed out");
  }
});

const location = { format: "mp3", rootId: "primary", bitrate: 128_000 } as MusicLocation1500;
const record = { format: "mp3", bitrate: 64_000 } as MusicRecord1500;

test.each<[what: string, isAllowed: boolean, location: Partial<MusicLocation1500> | undefined]>([
  ["an MP3 file with the least bitrate", true, {}],
  ["one below it", false, { bitrate: 127_999 }],
  ["one with an unknown bitrate", true, { bitrate: null }],
  ["another format below it", true, { format: "flac", bitrate: 1 }],
  ["a superseded file", false, { superseded: true }],
  ["a file of a source that is off", false, { rootId: "fallback" }],
  ["a record below the least bitrate", false, undefined],
])("%s may be listed: %s", (_what, expected, fields) => {
  const isPermitted = (source: MusicSourceId) => source === "primary";
  const { isAllowed } = testLibrary({}, { sources: () => ({ isPermitted }) });
  expect(isAllowed(record, fields && { ...location, ...fields })).toBe(expected);
});

test("a local copy counts unless the shared file holds something else by now", async () => {
  const share = { enabled: true, rootIdentity: "folder" } as OwnedCloud;
  const { catalogue, isAllowed } = testLibrary({ ownedCloud1990: share });
  const mirrorCloud3000 = { id: "shared", size: 5, mtimeMs: 7 };
  const copy = { ...location, mirrorCloud3000 };
  expect(isAllowed(record, copy)).toBe(true);
  catalogue.cloudReference3000 = { identity: "folder", total: 1, checkedAt: 1 };
  expect(isAllowed(record, copy)).toBe(true);
  const file = { id: "shared", relativePath: "a.mp3", rootId: "share1990", size: 5, mtimeMs: 7 } as const;
  await catalogue.loadRecords([{ locations: [{ ...file, available: true }] }]);
  expect(isAllowed(record, copy)).toBe(true);
  const earlier = { ...copy, mirrorCloud3000: { ...mirrorCloud3000, size: 6 } };
  expect(isAllowed(record, earlier)).toBe(false);
  catalogue.cloudReference3000.identity = "another folder";
  expect(isAllowed(record, earlier)).toBe(true);
  catalogue.cloudReference3000.identity = "folder";
  Object.assign(catalogue.locations.get("shared")?.location ?? {}, { available: false });
  expect(isAllowed(record, earlier)).toBe(true);
});

test("a library needs its folders and a sound limit", () => {
  expect(() => testLibrary({ dataPath: "" })).toThrow("Music catalog paths required");
  for (const catalogLimitBytes of [511, 1000.5, 512 * 1024 * 1024 + 1]) {
    expect(() => testLibrary({ catalogLimitBytes })).toThrow("Invalid catalog limit");
  }
});
