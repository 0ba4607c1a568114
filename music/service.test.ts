import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { testFolder } from "../host/files/testing/test-folder";
import { errorCode } from "../shared/errors";
import type { MusicLibraryOptions } from "./library";
import { createMusicService } from "./service";
import { type Stands, testLibrary } from "./testing/library";

const CATALOGUE = "music-library-1500.json";

function createService(options: Partial<MusicLibraryOptions> = {}, modules: Stands = {}) {
  const library = testLibrary(options, modules);
  const service = createMusicService(library);
  const ask = (action: string, fields: object = {}): Promise<unknown> =>
    service.request({ action, ...fields }).catch(errorCode);
  return { library, service, ask };
}

function songs(...ids: string[]): string {
  return JSON.stringify(ids.map((id) => ({ id, title: id, locations: [{ relativePath: `${id}.mp3` }] })));
}

test("records are found by all ids that they ever had", async () => {
  const { ask, library, service } = createService({ dataPath: testFolder({ [CATALOGUE]: songs("a", "b") }) });
  await library.ready;
  library.catalogue.aliases.set("old", "a");
  expect(await ask("record", { id: "old" })).toMatchObject({ record: { id: "a" } });
  expect(await ask("record", { id: "gone" })).toEqual({ record: null });
  const ids = ["b", "gone", "old", 5, "b"];
  const found = [{ id: "b" }, { id: "a" }, { id: "b" }];
  expect(await ask("recordsForQueue", { ids })).toMatchObject({ records: found });
  expect(await ask("recordsForQueue", { ids: Array(100).fill("gone") })).toEqual({ records: [] });
  expect(await ask("recordsForQueue", { ids: Array(101).fill("a") })).toBe("invalid");
  expect(await ask("recordsForQueue")).toBe("invalid");
  expect(await ask("wishes120", { operation: "list" })).toEqual({ entries: [], total: 0 });
  expect(await ask("constructor")).toBe("unknown_action");
  expect(await service.request("text").catch(errorCode)).toBe("invalid");
});

test("the status answers while the start still waits, and others give their places back", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  const { ask, service } = createService({ startupReady3000: new Promise(() => {}) });
  const waiting = [ask("record"), ask("record")];
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await Promise.all(waiting)).toEqual(["request_timeout", "request_timeout"]);
  vi.useRealTimers();
  expect(await ask("status")).toMatchObject({ ready: false, progress: { running: true, phase: "seed" } });
  await service.close();
});

test("a failed start is told to everybody until another one succeeds", async () => {
  const dataPath = testFolder({ [CATALOGUE]: "damaged" });
  const { ask, library, service } = createService({ dataPath });
  expect(await ask("record")).toBe("index_unreadable");
  expect(await ask("status")).toMatchObject({
    ready: false,
    initializationError: "index_unreadable",
    initializationFailure: { phase: "seed", exceptionType: "CodedError", code: "index_unreadable" },
  });
  writeFileSync(join(dataPath, CATALOGUE), songs("a"));
  const retried = await ask("status", { retry: true });
  expect(retried).toMatchObject({ ready: false, progress: { phase: "seed" } });
  expect(retried).not.toHaveProperty("initializationError");
  expect(await ask("record", { id: "a" })).toMatchObject({ record: { title: "a" } });
  expect(library.initialized).toBe(true);
  await service.close();
});

test("the end saves what changed, whatever else fails on the way", async () => {
  const dataPath = testFolder({ [CATALOGUE]: songs("a", "b") });
  const { ask, library, service } = createService({ dataPath });
  await library.ready;
  library.catalogue.records.delete("b");
  library.catalogue.touch();
  Object.assign(library.alac, { close: () => Promise.reject(new Error("held")) });
  const closing = service.close();
  expect(service.close()).toBe(closing);
  await expect(closing).rejects.toThrow("held");
  expect(JSON.parse(readFileSync(join(dataPath, CATALOGUE), "utf8")).records).toMatchObject([{ id: "a" }]);
  expect(await ask("status")).toBe("closed");
});

test("a library that could not start never replaces its catalogue", async () => {
  const dataPath = testFolder({ [CATALOGUE]: songs("a") });
  let isBroken = false;
  const readRatings = async () => {
    if (isBroken) throw new Error("broken");
  };
  const { ask, library, service } = createService({ dataPath }, { lists: () => ({ readRatings }) });
  await library.ready;
  library.catalogue.touch();
  isBroken = true;
  library.initializationFailure = { phase: "seed", exceptionType: "Error", code: "failed" };
  await ask("status", { retry: true });
  await library.ready.catch(() => undefined);
  library.catalogue.records.clear();
  await service.close();
  expect(readFileSync(join(dataPath, CATALOGUE), "utf8")).toBe(songs("a"));
});

test("the end waits for the running scan", async () => {
  const { library, service } = createService();
  await library.ready;
  const controller = new AbortController();
  let isEnded = false;
  const ended = (async () => {
    while (!controller.signal.aborted) await pause(1);
    await pause(10);
    isEnded = true;
  })();
  library.job = { id: "scan", controller, preview100: false, ended };
  await service.close();
  expect(isEnded).toBe(true);
});
