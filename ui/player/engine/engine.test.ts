import { expect, test, vi } from "vitest";
import { createTestPlayer, silentGains } from "./testing/test-engine";

test("titles follow without a gap, and without asking again", async () => {
  const { asked, clock, pass, player, released } = createTestPlayer({ a: ["a#3"], b: ["b#3"] });
  player.setQueue(["a", "b"]);
  expect(clock.isAtRest()).toBe(true);
  await player.playIndex(0);
  expect(player.getState()).toMatchObject({ recordId: "a", playing: true, duration: 3 });
  await pass(1);
  expect(asked).toEqual(["a", "b"]);
  // The radio hears of it.
  const resumed = vi.fn();
  window.addEventListener("kf-local1990-resumed", resumed, { once: true });
  player.pause();
  await player.play();
  expect(resumed).toHaveBeenCalledOnce();
  await pass(2.1);
  expect(player.getState()).toMatchObject({ recordId: "b", index: 1, playing: true, loading: false });
  expect([asked, released]).toEqual([["a", "b"], ["a#3"]]);
  await pass(3);
  expect(player.getState()).toMatchObject({ recordId: "b", playing: false, currentTime: 3 });
  expect(clock.isAtRest()).toBe(true);
  await player.play();
  expect(player.getState()).toMatchObject({ recordId: "b", playing: true, currentTime: 0 });
});

test("a title that was started ahead of its time begins anew when its time doesn't come", async () => {
  const approachEnd = (audio: HTMLMediaElement, end: number) => end - audio.currentTime;
  const follow = vi.fn();
  const { elements, pass, player } = createTestPlayer(
    { a: ["a#3"] },
    { playbackGain: { ...silentGains, approachEnd, follow } },
  );
  const [first, second] = elements;
  player.setQueue(["a", "b"]);
  await player.playIndex(0);
  const stall = () => {
    first.readyState = 2;
    first.say("waiting");
  };
  for (const leave of [stall, () => player.pause(), () => player.seek(1)]) {
    player.seek(2.8);
    await player.play();
    await pass(0.1);
    expect(follow).toHaveBeenLastCalledWith(second, first, 0);
    expect([first.paused, second.paused, player.getState().recordId]).toEqual([false, false, "a"]);
    leave();
    expect([second.paused, second.currentTime, second.volume]).toEqual([true, 0, 0]);
    await pass(0.05);
    expect(second.paused).toBe(true);
  }
  await pass(2.1);
  expect(player.getState()).toMatchObject({ recordId: "b", playing: true, loading: false });
  expect([second.volume, second.currentTime < 0.3]).toEqual([1, true]);
});

test("a fade keeps the volume together and ends with the old title", async () => {
  const { elements, pass, player } = createTestPlayer({ a: ["a#10"] });
  player.setVolume(0.8);
  player.setCrossfade(4.2);
  player.setQueue(["a", "b"]);
  await player.playIndex(0);
  await pass(8);
  const [from, to] = elements;
  expect(player.getState()).toMatchObject({ recordId: "a", crossfading: true });
  expect(from.volume + to.volume).toBeCloseTo(0.8);
  expect(to.volume).toBeCloseTo(0.4, 1);
  await pass(2.2);
  expect(player.getState()).toMatchObject({ recordId: "b", crossfading: false, playing: true });
  expect([from.volume, to.volume]).toEqual([0, 0.8]);
});

test("a title shorter than the fade leaves no hole", async () => {
  const { elements, pass, player } = createTestPlayer({ a: ["a#20"], short: ["short#4"] });
  player.setCrossfade(8);
  player.setQueue(["a", "short", "c"]);
  await player.playIndex(0);
  const heard: number[] = [];
  for (let tenths = 0; tenths < 240; tenths++) {
    await pass(0.1);
    const sounding = elements.filter(({ paused }) => !paused);
    heard.push(sounding.reduce((sum, { volume }) => sum + volume, 0));
  }
  expect(Math.min(...heard)).toBeCloseTo(1);
  expect(player.getState()).toMatchObject({ recordId: "c", playing: true });
});

test("a broken file is replaced by another one at the same place, for the same playback", async () => {
  const onPlayedTitles = vi.fn();
  const { elements, pass, player } = createTestPlayer(
    { a: ["broken", "first#200", "second#200"] },
    { onPlayedTitles },
  );
  player.setQueue(["a"]);
  await player.playIndex(0);
  expect(player.getState().source?.url).toBe("first#200");
  await pass(40);
  elements[0].say("error");
  await pass(0.1);
  expect(player.getState()).toMatchObject({ playing: true, source: { url: "second#200" } });
  expect(player.getState().currentTime).toBeGreaterThan(39);
  await pass(19);
  expect(onPlayedTitles).not.toHaveBeenCalled();
  await pass(2);
  expect(onPlayedTitles.mock.calls).toEqual([[1]]);

  elements[0].say("error");
  await pass(1);
  expect(player.getState()).toMatchObject({ playing: false, errorCode: "unavailable" });
  await player.play();
  expect(player.getState()).toMatchObject({ playing: true, source: { url: "first#200" }, error: undefined });
  expect(player.getState().currentTime).toBeGreaterThan(60);
});

test("a title whose address came to its end, as over a long pause, goes on from a new one", async () => {
  const { elements, pass, player } = createTestPlayer();
  player.setQueue(["a"]);
  await player.playIndex(0);
  await pass(40);
  Object.assign(player.getState().source ?? {}, { isOutdated: () => true });
  elements[0].say("error");
  await pass(0.1);
  expect(player.getState()).toMatchObject({ playing: true, source: { url: "a#100" } });
  expect(player.getState().currentTime).toBeGreaterThan(39);
});

test("a title that completes its minute only with its end counts", async () => {
  const { pass, player } = createTestPlayer({ a: ["a#60.09"] });
  player.setQueue(["a"]);
  await player.playIndex(0);
  await pass(0.1);
  // Shifts the samples, so that the last one lies just before the minute.
  await pass(0.03);
  await pass(61);
  expect(player.getState()).toMatchObject({ playing: false, playedTitles: 1 });
});

test("a stall moves on to another file only when it lasts", async () => {
  const { elements, pass, player } = createTestPlayer({ a: ["first#200", "second#200"] });
  player.setQueue(["a"]);
  await player.playIndex(0);
  const [audio] = elements;
  audio.say("stalled");
  await pass(13);
  expect(player.getState().source?.url).toBe("first#200");
  audio.readyState = 2;
  audio.say("waiting");
  expect(player.getState().loading).toBe(true);
  audio.readyState = 4;
  audio.say("canplay");
  await pass(13);
  expect(player.getState()).toMatchObject({ loading: false, source: { url: "first#200" } });
  audio.readyState = 2;
  audio.say("waiting");
  await pass(13);
  expect(player.getState().source?.url).toBe("second#200");
});

test("only the newest command counts", async () => {
  const { asked, pass, player, released } = createTestPlayer();
  player.setQueue(["a", "b", "c"]);
  void player.playIndex(0);
  void player.playIndex(1);
  await player.playIndex(2);
  await pass(0.1);
  expect(player.getState()).toMatchObject({ recordId: "c", index: 2, playing: true });
  expect(released).toEqual(["a#100", "b#100"]);
  player.pause();
  player.seek(500);
  expect(player.getState()).toMatchObject({ playing: false, currentTime: 99.98 });
  await player.previous();
  expect(player.getState()).toMatchObject({ recordId: "c", currentTime: 0, playing: true });
  await player.previous();
  expect(player.getState().recordId).toBe("b");
  player.dispose();
  await expect.poll(() => released.length).toBe(asked.length);
});

test.each([
  ["seek", 30],
  ["play", 0],
] as const)("a title that is just being started keeps its file on %s", async (command, position) => {
  const { elements, pass, player } = createTestPlayer();
  const [audio] = elements;
  const { play } = audio;
  const { promise: delay, resolve: goOn } = Promise.withResolvers<void>();
  audio.play = () => delay.then(() => play.call(audio));
  player.setQueue(["a", "b"]);
  void player.playIndex(0);
  await pass(0.1);
  void player[command](position);
  goOn();
  await pass(1);
  const playing = { playing: true, loading: false, source: { url: "a#100" }, manualReady110: true };
  expect(player.getState()).toMatchObject(playing);
  expect(player.getState().currentTime).toBeCloseTo(position + 1, 0);
});

test("sound that the platform refuses ends in an error at once", async () => {
  const { asked, elements, player } = createTestPlayer({ a: ["first#9", "second#9"] });
  elements[0].refusal = Object.assign(new Error("No gesture"), { name: "NotAllowedError" });
  player.setQueue(["a"]);
  await player.playIndex(0);
  expect(player.getState()).toMatchObject({ playing: false, loading: false, errorCode: "playback" });
  expect(asked).toEqual(["a"]);
});

test("the queue changes under a sounding title", async () => {
  const { pass, player } = createTestPlayer();
  const queue = () => player.getState().queue.join("");
  player.setQueue(["a", "b", "c", "d"], 1);
  await player.playIndex(1);
  player.addNext1970("d");
  expect(queue()).toBe("abdc");
  player.addNext1970("b");
  player.moveFuture110(1, 3);
  expect(queue()).toBe("abdc");
  player.moveFuture110(3, 2);
  expect(queue()).toBe("abcd");
  player.removeFromQueue(0);
  expect(player.getState()).toMatchObject({ index: 0, recordId: "b", playing: true });
  player.removeFromQueue(0);
  await pass(0.2);
  expect(player.getState()).toMatchObject({ index: 0, recordId: "c", playing: true });
  player.clearQueue();
  expect([queue(), player.getState().playing]).toEqual(["c", true]);
});

test("a title that the user dislikes is left and then gone", async () => {
  const { pass, player } = createTestPlayer();
  player.setQueue(["a", "b", "a", "c"], 0);
  await player.playIndex(0);
  await pass(0.2);
  player.excludeRecord1900("a");
  expect(player.getState().queue.join("")).toBe("abc");
  await pass(4);
  expect(player.getState()).toMatchObject({ queue: ["b", "c"], index: 0, recordId: "b", playing: true });
});

test("the user fades by hand, back and over", async () => {
  const { elements, pass, player } = createTestPlayer();
  player.setQueue(["a", "b"]);
  await player.playIndex(0);
  await pass(0.2);
  expect(player.getState().manualReady110).toBe(true);
  player.setManualFade110(0.4);
  await pass(0.1);
  expect([elements[0].volume, elements[1].volume]).toEqual([0.6, 0.4]);
  player.setManualFade110(0);
  expect(elements[1].paused).toBe(true);
  player.setManualFade110(1);
  await pass(0.1);
  expect(player.getState()).toMatchObject({
    recordId: "b",
    faderOrigin120: 1,
    faderPosition120: 1,
    playing: true,
  });
});

test("a title that ends while the next one is started by hand leaves its place to it", async () => {
  const { elements, pass, player } = createTestPlayer({ a: ["a#3"] });
  player.setQueue(["a", "b"]);
  await player.playIndex(0);
  await pass(0.2);
  const [, next] = elements;
  const { promise: delay, resolve: goOn } = Promise.withResolvers<void>();
  next.play = async () => {
    await delay;
    next.paused = false;
    next.say("playing");
  };
  player.setManualFade110(0.4);
  await pass(3);
  expect(player.getState()).toMatchObject({ recordId: "b", loading: true });
  goOn();
  await pass(0.1);
  expect(player.getState()).toMatchObject({ recordId: "b", loading: false, playing: true });
});

test("the radio gives the speakers back to a title of its choice", async () => {
  const { elements, pass, player } = createTestPlayer();
  player.setQueue(["a", "b"]);
  await player.playIndex(0);
  await pass(0.1);
  player.setSourceGain1990(0);
  player.pause();
  const { signal } = new AbortController();
  await expect(player.prepareRadioReturn1990(7, signal)).rejects.toThrow("no_successor");
  const lost = await player.prepareRadioReturn1990(1, signal);
  player.setQueue(["a", "b"]);
  expect(lost.valid()).toBe(false);
  expect(() => lost.commit()).toThrow("no_successor");

  const handle = await player.prepareRadioReturn1990(1, signal);
  handle.volume(0.5);
  expect(elements.some(({ volume }) => volume === 0.5)).toBe(true);
  handle.commit();
  expect(player.getState()).toMatchObject({ recordId: "b", playing: true });
  expect(player.outputVolume1990).toBe(1);
});

test("a title that nobody measured plays at its own level; the next one is measured in time", async () => {
  const measurement = {
    algorithm: "k48-g400-r10-tp4-v1",
    lufs: -10,
    truePeakDb: -1,
    samplePeak: 1,
    duration: 9,
    channels: 2,
  };
  const get = vi.fn(async () => measurement);
  const { pass, player } = createTestPlayer(
    { a: ["a#3"] },
    { loudnessAnalysis: { inMemory: () => null, get } },
  );
  player.setLoudness1950(true);
  player.setQueue(["a", "b"]);
  await player.playIndex(0);
  await pass(0.2);
  expect(player.getState()).toMatchObject({ loudnessStatus1950: "unmeasured", loudnessGainDb1950: 0 });
  await pass(3);
  expect(player.getState()).toMatchObject({
    recordId: "b",
    loudnessStatus1950: "ready",
    loudnessGainDb1950: -8,
  });
  player.setLoudness1950(false);
  expect(player.getState().loudnessStatus1950).toBe("pending");
});
