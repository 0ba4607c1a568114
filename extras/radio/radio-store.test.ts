import { afterEach, beforeEach, expect, test } from "vitest";
import type { BridgeAnswer } from "../../shared/bridge";
import { type LocalPlayer, registerLocalPlayer1990 } from "../local-player";
import { toneFile } from "../spectrum/testing/tone-file";
import { radioStore1980 } from "./radio-store";

/** What happened, in its order: requests to the host, and what the music was told. */
let events: string[];
let music: { playing: boolean; source?: unknown; index: number; crossfade: number };
let gains: number[];
/** How the host answers a request; by the next turn unless a test holds it back. */
let answer: (action: string, station: string) => Promise<Partial<BridgeAnswer> & { code?: string }>;
let unregister: () => void;
const tone = URL.createObjectURL(toneFile(440, 20));

/** A fade's first step may come a moment after its beginning. */
const tenths = (share = Number.NaN) => Math.round(share * 10) / 10;

beforeEach(() => {
  events = [];
  gains = [];
  music = { playing: false, index: 3, crossfade: 0 };
  let tokens = 0;
  answer = async (action) => ({
    success: true,
    result: action === "prepare" ? { token: `token${++tokens}`, url: tone } : {},
  });
  window.KFNative = {
    async radioRequest1980(requestId, json) {
      const { action, station, token = "" } = JSON.parse(json);
      if (action !== "status") events.push(`${action} ${station} ${token}`.trim());
      const detail = { requestId, ...(await answer(action, station)) } as BridgeAnswer;
      window.dispatchEvent(new CustomEvent("kf-radio1980-result", { detail }));
    },
  };
  const player: LocalPlayer = {
    getState: () => music,
    pause() {
      events.push("music pauses");
      music.playing = false;
    },
    setSourceGain1990: (gain) => gains.push(gain),
    async prepareRadioReturn1990(index) {
      if (index > 4) throw new Error("no_successor");
      const shares: number[] = [];
      return {
        valid: () => true,
        volume: (share) => shares.push(share),
        cancel: () => events.push("return given up"),
        commit: () => events.push(`title ${index} from ${tenths(shares[0])} to ${tenths(shares.at(-1))}`),
      };
    },
  };
  unregister = registerLocalPlayer1990(player);
});

afterEach(() => {
  radioStore1980.stop();
  unregister();
  delete window.KFNative;
});

const tellState = (token: string, errorCode: string) =>
  window.dispatchEvent(
    new CustomEvent("kf-radio1980-state", {
      detail: { station: "oldies", token, playing: false, loading: false, errorCode },
    }),
  );

test("a station fades in over the music, gives way to another one, and hands back to the next title", async () => {
  music = { playing: true, source: {}, index: 3, crossfade: 0.3 };
  await radioStore1980.play("oldies");
  expect(radioStore1980.get()).toMatchObject({ station: "oldies", playing: true, loading: false });
  expect(gains.slice(1)).toEqual([...gains.slice(1)].sort((a, b) => b - a));
  expect([gains[1], gains.at(-1)].map(tenths)).toEqual([1, 0]);

  await radioStore1980.play("charts");
  await radioStore1980.back();
  expect(radioStore1980.get()).toMatchObject({ playing: false, loading: false, errorCode: "" });
  expect(events).toEqual([
    "prepare oldies",
    "commit oldies token1",
    "music pauses",
    "prepare charts",
    "commit charts token2",
    "release oldies token1",
    "title 4 from 0 to 1",
    "release charts token2",
  ]);
});

test("a start that was cancelled changes nothing any more, however late its answer comes", async () => {
  const usual = answer;
  let answerLate = () => {};
  answer = async (action, station) => {
    if (action === "prepare" && station === "oldies") {
      await new Promise<void>((resolve) => {
        answerLate = resolve;
      });
    }
    return usual(action, station);
  };
  const late = radioStore1980.play("oldies");
  await radioStore1980.play("charts");
  answerLate();
  await late;
  expect(radioStore1980.get()).toMatchObject({ station: "charts", playing: true, errorCode: "" });
  expect(events).toEqual([
    "prepare oldies",
    "prepare charts",
    "commit charts token1",
    "release oldies token2",
  ]);
});

test("every failure is told, and whoever had the speakers keeps them", async () => {
  answer = async () => ({ success: false, code: "radio_timeout" });
  await radioStore1980.play("oldies");
  expect(radioStore1980.get()).toMatchObject({ playing: false, errorCode: "radio_timeout" });
  answer = async () => ({ success: true, result: { token: "text", url: "data:audio/mpeg,nothing" } });
  await radioStore1980.play("oldies");
  expect(radioStore1980.get()).toMatchObject({ playing: false, errorCode: "radio_unavailable" });
  expect([events.at(-1), gains.at(-1)]).toEqual(["release oldies text", 1]);

  answer = async () => ({ success: true, result: { token: "music", url: tone } });
  music.index = 5;
  await radioStore1980.play("oldies");
  await radioStore1980.back();
  expect(radioStore1980.get()).toMatchObject({ playing: true, errorCode: "no_successor" });
  tellState("another", "radio_ended");
  expect(radioStore1980.get().playing).toBe(true);
  tellState("music", "radio_ended");
  expect(radioStore1980.get()).toMatchObject({ playing: false, errorCode: "radio_ended" });
  expect(radioStore1980.owns()).toBe(false);
});

test.each(["kf-local1990-confirmed", "kf-local1990-resumed"])(
  "a failure is told until music sounds again: %s",
  async (event) => {
    answer = async () => ({ success: false, code: "radio_timeout" });
    await radioStore1980.play("oldies");
    expect(radioStore1980.get().errorCode).toBe("radio_timeout");
    window.dispatchEvent(new Event(event));
    expect(radioStore1980.get().errorCode).toBe("");
  },
);

test("a title that somebody chooses ends the radio, and one that only follows doesn't", async () => {
  music = { playing: true, source: {}, index: 3, crossfade: 0.3 };
  const starting = radioStore1980.play("oldies");
  music.index = 4;
  window.dispatchEvent(new Event("kf-local1990-confirmed"));
  await starting;
  expect(radioStore1980.get().playing).toBe(true);
  window.dispatchEvent(new Event("kf-local1990-confirmed"));
  expect(radioStore1980.get().playing).toBe(false);
  expect(gains.at(-1)).toBe(1);
});
