import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readStored, settled, writeStored } from "../base/storage";
import { keepSettings } from "./kept-settings";
import { createStateDatabase } from "./state-database";

const name = "kept-settings-test";
const state = createStateDatabase(name);
const settings = () => [readStored("kf-preferences"), readStored("kf-volume")];
const kept = () => state.read((entries) => entries.get("stored-texts"));

let stop = () => {};
beforeEach(async () => {
  localStorage.clear();
  stop = await keepSettings(state);
  writeStored("kf-preferences", "green");
  writeStored("kf-volume", "40");
  await expect.poll(kept).toMatchObject({ "kf-preferences": "green", "kf-volume": "40" });
});
afterEach(async () => {
  vi.useRealTimers();
  stop();
  localStorage.clear();
  await settled(indexedDB.deleteDatabase(name));
});

test("settings that the browser engine threw away come back, while the page runs and at its start", async () => {
  localStorage.clear();
  writeStored("kf-music-last-list", "large");
  writeStored("kf-volume", "50");
  await expect.poll(settings).toEqual(["green", "50"]);
  await expect.poll(kept).toMatchObject({ "kf-preferences": "green", "kf-volume": "50" });
  expect(await kept()).not.toHaveProperty("kf-music-last-list");

  stop();
  localStorage.clear();
  const read = vi.spyOn(state, "read").mockRejectedValueOnce(new Error("Not now"));
  await expect(keepSettings(state)).rejects.toThrow("Not now");
  read.mockRestore();
  stop = await keepSettings(state);
  expect(settings()).toEqual(["green", "50"]);

  // Before the first copy since the start was made.
  localStorage.clear();
  await expect.poll(settings).toEqual(["green", "50"]);
});

test("a storage that came to the disk too late gives way to the newer copy", async () => {
  stop();
  const late = { ...localStorage };
  stop = await keepSettings(state);
  writeStored("kf-preferences", "blue");
  await expect.poll(kept).toMatchObject({ "kf-preferences": "blue" });
  stop();
  for (const [key, text] of Object.entries(late)) localStorage.setItem(key, text);
  stop = await keepSettings(state);
  expect(settings()).toEqual(["blue", "40"]);
});

test("what somebody took out stays away", async () => {
  stop();
  localStorage.removeItem("kf-preferences");
  stop = await keepSettings(state);
  expect(settings()).toEqual([null, "40"]);
});

test("a setting that was changed on a full disk is kept once there is room, without another change", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const write = vi.spyOn(state, "write").mockRejectedValueOnce(new Error("No room"));
  writeStored("kf-volume", "50");
  vi.advanceTimersByTime(1000);
  await expect.poll(() => write.mock.calls.length).toBe(1);
  expect(await kept()).toMatchObject({ "kf-volume": "40" });
  await expect
    .poll(async () => {
      vi.advanceTimersByTime(60_000);
      return kept();
    })
    .toMatchObject({ "kf-volume": "50" });
  write.mockRestore();
});
