import { setTimeout as pause } from "node:timers/promises";
import { afterEach, expect, test, vi } from "vitest";
import { errorCode } from "../shared/errors";
import { waitFor } from "../shared/testing/wait";
import {
  checkpoint1970,
  checkRequest1970,
  createMusicRequests1970,
  type MusicRequests,
  requestSignal1970,
} from "./lanes";

/** Work that lasts until the test ends it. */
function heldWork() {
  let end = (_result: string) => {};
  const done = new Promise<string>((resolve) => {
    end = resolve;
  });
  const work = vi.fn(() => done);
  return { work, end };
}

function codeOf(request: Promise<unknown>): Promise<unknown> {
  return request.then((result) => result, errorCode);
}

function run(requests: MusicRequests, action: string, id?: string, work = async () => "done") {
  return codeOf(requests.run({ action, requestId1970: id }, work));
}

afterEach(() => {
  vi.useRealTimers();
});

test("each lane runs and holds so many requests, whatever the others do", async () => {
  const requests = createMusicRequests1970();
  const held = heldWork();
  const playbacks = Array.from({ length: 6 }, (_, number) =>
    run(requests, "playback", `p${number}`, held.work),
  );
  expect(requests.status().playback).toEqual({ active: 2, queued: 4 });
  expect(await run(requests, "playback")).toBe("request_busy");
  expect(await run(requests, "query")).toBe("done");
  expect(await run(requests, "playback", "p0")).toBe("duplicate_request");
  expect(held.work).toHaveBeenCalledTimes(2);
  held.end("played");
  expect(await Promise.all(playbacks)).toEqual(Array(6).fill("played"));
  expect(requests.status().playback).toEqual({ active: 0, queued: 0 });
});

test("a cancelled request is answered at once, but keeps its place until its work ends", async () => {
  const requests = createMusicRequests1970();
  const held = heldWork();
  const running = run(requests, "query", "a", held.work);
  const waiting = run(requests, "query", "b");
  await pause();
  expect(requests.cancel("a")).toEqual({ cancelled: true });
  expect(await running).toBe("request_cancelled");
  expect(requests.status().query).toEqual({ active: 1, queued: 1 });
  expect(await run(requests, "query", "a")).toBe("duplicate_request");
  expect(requests.cancel("b")).toEqual({ cancelled: true });
  expect(await waiting).toBe("request_cancelled");
  held.end("late");
  await pause(5);
  expect(await run(requests, "query", "a")).toBe("done");
});

test("a request may be cancelled before it comes; the last 256 such ids are remembered", async () => {
  const requests = createMusicRequests1970();
  for (let number = 0; number < 257; number++) {
    expect(requests.cancel(`early${number}`)).toEqual({ cancelled: false });
  }
  expect(requests.cancel("no id")).toEqual({ cancelled: false });
  expect(await run(requests, "status", "early0")).toBe("done");
  expect(await run(requests, "status", "early1")).toBe("request_cancelled");
  expect(await run(requests, "status", "early1")).toBe("done");
});

test.each([
  ["query", undefined, 30],
  ["playback", undefined, 45],
  ["updateMany", undefined, 120],
  ["confirmScanFindings", undefined, 300],
  ["oneDriveListSync", "enable", 300],
  ["oneDriveListSync", "status", 30],
])("%s %s may take %i seconds", async (action, operation, seconds) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  const requests = createMusicRequests1970();
  const held = heldWork();
  const answer = vi.fn();
  codeOf(requests.run({ action, operation }, held.work)).then(answer);
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
  expect(answer).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(answer).toHaveBeenCalledWith("request_timeout");
});

test("code deep inside a request learns of its end, and gives other work its turns", async () => {
  const requests = createMusicRequests1970();
  let turns = 0;
  const counting = setInterval(() => turns++, 0);
  const loop = async () => {
    for (;;) {
      const start = performance.now();
      while (performance.now() - start < 2);
      await checkpoint1970();
    }
  };
  const running = run(requests, "export", "a", loop as () => Promise<never>);
  await waitFor(() => expect(turns).toBeGreaterThan(3));
  requests.cancel("a");
  expect(await running).toBe("request_cancelled");
  await waitFor(() => expect(requests.status().bulk).toEqual({ active: 0, queued: 0 }));
  clearInterval(counting);

  let signal: AbortSignal | undefined;
  await run(requests, "status", undefined, async () => {
    signal = requestSignal1970();
    return "";
  });
  expect(signal?.aborted).toBe(false);
  expect(requestSignal1970()).toBeUndefined();
  checkRequest1970();
});

test("after the close nothing starts, and everybody hears of it", async () => {
  const requests = createMusicRequests1970();
  const held = heldWork();
  const answers = ["a", "b"].map((id) => run(requests, "update", id, held.work));
  await waitFor(() => expect(held.work).toHaveBeenCalled());
  requests.close();
  expect(await Promise.all(answers)).toEqual(["closed", "closed"]);
  expect(await run(requests, "query")).toBe("closed");
  held.end("");
  await pause(5);
  expect(held.work).toHaveBeenCalledTimes(1);
});
