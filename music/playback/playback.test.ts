import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { makeSound } from "../../audio/testing/sounds";
import { testFolder } from "../../host/files/testing/test-folder";
import type { MusicRoot3000 } from "../../shared/music";
import { createFileAccess } from "../sources/file-access";
import { testLibrary } from "../testing/library";
import { createPlayback } from "./playback";
import { readRange } from "./serve";

function put(sound: Uint8Array, target: string): void {
  mkdirSync(dirname(target), { recursive: true });
  writeFileSync(target, sound);
}

/** Two music folders on disk and one recording that lies in the first. */
function library({
  file = "a.mp3",
  sound = makeSound("a.mp3", 1),
  permitted = new Set(["primary", "fallback"]),
} = {}) {
  const folder = testFolder();
  const roots = ["primary", "fallback"].map((id) => ({
    id,
    role: id,
    path: join(folder, id),
    kind: "local",
    approved: true,
  })) as MusicRoot3000[];
  for (const { path } of roots) mkdirSync(path);
  put(sound, join(folder, "primary", file));
  const applied: string[] = [];
  const made = testLibrary(
    { playbackBudgetMs: 5000 },
    {
      playback: createPlayback,
      files: createFileAccess,
      sources: () => ({
        roots: () => roots,
        kind: () => "local",
        isEnabled: () => true,
        isPermitted: (id) => permitted.has(id),
        requireEnabled3000(id) {
          if (!permitted.has(id)) throw Object.assign(new Error("off"), { code: "source_disabled" });
        },
        readSource3000: async (_source, context, work) => work(context),
        refreshVolumes: async () => {},
        checkNas6800: async () => {},
      }),
      records: () => ({
        applyMetadata(_record, location, metadata) {
          applied.push(location.id);
          Object.assign(location, { scanned: true, codec: metadata.codec, bitrateMode: "cbr" });
        },
      }),
    },
  );
  onTestFinished(async () => {
    made.playback.dropTokens();
    await Promise.all([made.alac.close(), made.aiff.close(), made.completeAudio.close()]);
  });
  const record = {
    id: "song",
    title: "Lied",
    locations: [{ id: "one", rootId: "primary", relativePath: file }],
  };
  return { library: made, folder, applied, sound, ready: made.catalogue.loadRecords([record]) };
}

async function bytesOf(answer: Response | undefined): Promise<Buffer> {
  return Buffer.from(await (answer as Response).arrayBuffer());
}

function ask(url: string, headers?: Record<string, string>, method = "GET"): Request {
  return { url, method, headers: new Headers(headers), signal: new AbortController().signal } as Request;
}

test("a recording plays from its copy, whole and in ranges, until its address is released", async () => {
  const { library: music, folder, applied, ready, sound } = library();
  await ready;
  const { playback } = music;
  const descriptor = await playback.actions.playback({ id: "song", requestId1970: "r1" });
  expect(descriptor).toMatchObject({
    recordId: "song",
    locationId: "one",
    sourceId: "primary",
    usingFallback: false,
  });
  expect(applied).toEqual(["one"]);

  const size = sound.length;
  const whole = await playback.handleAudio(ask(descriptor.url));
  expect([whole?.status, whole?.headers.get("Content-Type")]).toEqual([200, "audio/mpeg"]);
  expect(await bytesOf(whole)).toEqual(sound);
  const part = await playback.handleAudio(ask(descriptor.url, { Range: "bytes=10-19" }));
  expect([part?.status, part?.headers.get("Content-Range")]).toEqual([206, `bytes 10-19/${size}`]);
  expect(await bytesOf(part)).toEqual(sound.subarray(10, 20));
  expect((await playback.handleAudio(ask(descriptor.url, { Range: `bytes=${size}-` })))?.status).toBe(416);
  expect((await playback.handleAudio(ask(descriptor.url, {}, "POST")))?.status).toBe(405);
  expect((await playback.handleAudio(ask(`${descriptor.url}?a`)))?.status).toBe(404);
  expect(await playback.handleAudio(ask("app://klangfach/index.html"))).toBeUndefined();

  // The copy plays on although the source is gone.
  rmSync(join(folder, "primary"), { recursive: true });
  const again = await playback.actions.playback({ id: "song", requestId1970: "r2" });
  expect(again.analysisKey1950).toBe(descriptor.analysisKey1950);

  expect(playback.releasePlayback1970(`${descriptor.url}?`)).toEqual({ released: false });
  expect(playback.releasePlayback1970(descriptor.url)).toEqual({ released: true });
  expect((await playback.handleAudio(ask(descriptor.url)))?.status).toBe(404);
  playback.dropRequestTokens("r2");
  expect((await playback.handleAudio(ask(again.url)))?.status).toBe(404);
});

test("a missing file plays from the second folder, which the recording then remembers", async () => {
  const { library: music, folder, ready, sound } = library();
  await ready;
  rmSync(join(folder, "primary/a.mp3"));
  await expect(music.playback.actions.playback({ id: "song" })).rejects.toMatchObject({ code: "ENOENT" });
  expect(music.catalogue.findRecord("song")?.locations[0]).toMatchObject({
    available: false,
    lastError: "ENOENT",
  });

  put(sound, join(folder, "fallback/a.mp3"));
  const descriptor = await music.playback.actions.playback({ id: "song", retry1970: true });
  expect(descriptor).toMatchObject({ usingFallback: true, sourceId: "fallback" });
  expect(music.catalogue.findRecord("song")?.locations).toHaveLength(2);
});

test("a song that failed plays when the user tries again, also when it was merged into another meanwhile", async () => {
  const { library: music, folder, ready, sound } = library();
  const { catalogue, playback } = music;
  await ready;
  rmSync(join(folder, "primary/a.mp3"));
  await expect(playback.actions.playback({ id: "song" })).rejects.toMatchObject({ code: "ENOENT" });
  put(sound, join(folder, "primary/a.mp3"));
  const [record] = catalogue.records.values();
  if (record) catalogue.records.set("other", Object.assign(record, { id: "other" }));
  catalogue.records.delete("song");
  catalogue.aliases.set("song", "other");
  await expect(playback.actions.playback({ id: "song" })).rejects.toMatchObject({ code: "unavailable" });
  const descriptor = await playback.actions.playback({ id: "song", retry1970: true });
  expect(descriptor).toMatchObject({ recordId: "other", locationId: "one" });
});

test("a file that belongs to another recording plays in place of a missing one, and stays where it is", async () => {
  const { library: music, folder, ready, sound } = library();
  await ready;
  const location = { id: "two", rootId: "fallback", relativePath: "a.mp3" };
  await music.catalogue.loadRecords([{ id: "other", title: "Anderes", locations: [location] }]);
  rmSync(join(folder, "primary/a.mp3"));
  put(sound, join(folder, "fallback/a.mp3"));
  const { url } = await music.playback.actions.playback({ id: "song" });
  expect(await bytesOf(await music.playback.handleAudio(ask(url)))).toEqual(sound);
  expect(music.catalogue.findRecord("song")?.locations).toHaveLength(1);
  expect(music.catalogue.locations.get("two")?.record.id).toBe("other");
});

test.each([
  ["a full disk", { code: "disk_space" }],
  ["a bitrate below the chosen minimum", { code: "below_minimum" }],
  ["a drive that doesn't answer", { code: "io_timeout" }],
  ["a drive that isn't plugged in", { code: "unapproved" }],
  ["a music folder out of reach", { code: "ENOENT", rootUnavailable1970: true }],
])("%s doesn't make a song count as missing", async (_, failure) => {
  const { library: music, ready } = library();
  await ready;
  const { completeAudio } = music;
  completeAudio.prepare = async () => {
    throw Object.assign(new Error("Not now"), failure);
  };
  await expect(music.playback.actions.playback({ id: "song" })).rejects.toMatchObject({
    code: failure.code,
    message: "No available music source",
  });
  const [location] = music.catalogue.findRecord("song")?.locations ?? [];
  expect(location?.available).not.toBe(false);
  expect(location?.lastError).toBe(failure.code);
});

test("Apple Lossless is served as a wave file; a source that was switched off is served no more", async () => {
  const permitted = new Set(["primary"]);
  const { library: music, ready } = library({
    file: "a.m4a",
    sound: makeSound("a.m4a", 1, "-c:a", "alac"),
    permitted,
  });
  await ready;
  const descriptor = await music.playback.actions.playback({ id: "song" });
  const answer = await music.playback.handleAudio(ask(descriptor.url));
  expect([answer?.status, answer?.headers.get("Content-Type")]).toEqual([200, "audio/wav"]);
  expect((await bytesOf(answer)).subarray(0, 4).toString()).toBe("RIFF");
  permitted.clear();
  expect((await music.playback.handleAudio(ask(descriptor.url)))?.status).toBe(404);
  await expect(music.playback.actions.playback({ id: "nobody" })).rejects.toMatchObject({
    code: "not_found",
  });
});

test("a file that became another recording isn't played under the old title", async () => {
  const { library: music, ready } = library();
  await ready;
  const [location] = music.catalogue.findRecord("song")?.locations ?? [];
  Object.assign(location ?? {}, {
    sha256: "a".repeat(64),
    size: 1,
    mtimeMs: 1,
    scanned: true,
    bitrateMode: "cbr",
  });
  await expect(music.playback.actions.playback({ id: "song" })).rejects.toMatchObject({
    code: "source_changed",
  });
});

test.each([
  ["bytes=0-", { start: 0, end: 999 }],
  ["bytes=-500", { start: 500, end: 999 }],
  ["bytes=-5000", { start: 0, end: 999 }],
  ["bytes=900-2000", { start: 900, end: 999 }],
  ["bytes=-0", undefined],
  ["bytes=1000-", undefined],
  ["bytes=5-4", undefined],
  ["bytes=-", undefined],
  ["bytes=0-1,4-5", undefined],
  ["items=0-1", undefined],
])("of 1000 bytes, %s asks for %o", (header, range) => {
  expect(readRange(header, 1000)).toEqual(range);
  expect(readRange(header, 0)).toBeUndefined();
});

test("files that break the rules of their format play as they are", async () => {
  const fragments = ["-movflags", "frag_keyframe+empty_moov", "-frag_duration", "500000"];
  const sounds: [string, Buffer][] = [
    ["a.flac", Buffer.concat([Buffer.from("ID3\x04\0\0\0\0\0\0"), makeSound("a.flac", 1)])],
    ["a.m4a", makeSound("a.m4a", 1, ...fragments)],
    ["a.opus", makeSound("a.opus", 1).subarray(0, -1)],
    ["a.aac", makeSound("a.aac", 1).subarray(0, -1)],
  ];
  for (const [file, sound] of sounds) {
    const { library: music, ready } = library({ file, sound });
    await ready;
    const { url } = await music.playback.actions.playback({ id: "song" });
    expect(await bytesOf(await music.playback.handleAudio(ask(url)))).toEqual(sound);
  }
});

test("a recording whose samples find no room is refused before anything is copied", async () => {
  const { library: music, ready } = library({ file: "a.m4a" });
  await ready;
  const [location] = music.catalogue.findRecord("song")?.locations ?? [];
  Object.assign(location ?? {}, { codec: "alac", durationSec: 3600, sampleRate: 44_100, channels: 2 });
  await expect(music.playback.actions.playback({ id: "song" })).rejects.toMatchObject({
    code: "recording_too_long",
  });
  expect(music.completeAudio.status()).toMatchObject({ ready: 0, failures: [] });
});
