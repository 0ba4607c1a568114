import { afterEach, beforeEach, expect, test } from "vitest";
import { SPECTRUM_CHANNEL, SPECTRUM_WINDOW_EVENT, type SpectrumFrame1605 } from "../../shared/spectrum";
import { waitFor } from "../../shared/testing/wait";
import { getSpectrumFrame1605 } from "./frames";
import { connectSpectrumReceiver1605 } from "./receiver";

const playback = {
  recordId: "t1",
  title: "Bergsee",
  artist: "Mira Tal",
  elapsed: 3,
  duration: 60,
  playing: true,
  loading: false,
  radio: false,
};
const frameOf = (level: number, fields: object = {}) =>
  ({ bands: Array(18).fill(level), status: "live", playback, ...fields }) as SpectrumFrame1605;

let main: BroadcastChannel;
let heard: string[];
let stop: () => void;
beforeEach(() => {
  heard = [];
  main = new BroadcastChannel(SPECTRUM_CHANNEL);
  main.onmessage = ({ data }) => heard.push(data.kind);
  stop = connectSpectrumReceiver1605();
});
afterEach(() => {
  stop();
  main.close();
});
const send = (frame: unknown) => main.postMessage({ kind: "frame", frame });

test("whole frames are shown with their colours, and others change nothing", async () => {
  for (const wrong of [
    frameOf(1.2),
    frameOf(0.5, { bands: Array(17).fill(0.5) }),
    frameOf(0.5, { peakDb: 20 }),
    frameOf(0.5, { playback: { ...playback, elapsed: -1 } }),
    undefined,
  ]) {
    send(wrong);
  }
  send(frameOf(0.25, { theme: "soft", blackInk: "pink" }));
  await waitFor(() => expect(getSpectrumFrame1605().bands[0]).toBe(0.25));
  expect(getSpectrumFrame1605().playback).toEqual(playback);
  const { dataset } = document.documentElement;
  expect([dataset.theme, dataset.blackInk === "pink"]).toEqual(["soft", false]);
});

test("a minimised display window counts as gone until it is back", async () => {
  const minimise = (minimised: boolean) => {
    const detail = { fullscreen: false, shown: !minimised };
    window.dispatchEvent(new CustomEvent(SPECTRUM_WINDOW_EVENT, { detail }));
  };
  minimise(true);
  await waitFor(() => expect(heard.at(-1)).toBe("bye"));
  minimise(false);
  await waitFor(() => expect(heard.at(-1)).toBe("presence"));
});

test("the main window hears who looks, and its silence shows", async () => {
  send(frameOf(0.5));
  await waitFor(() => expect(getSpectrumFrame1605().bands[0]).toBe(0.5));
  await waitFor(() =>
    expect(getSpectrumFrame1605()).toEqual({ bands: Array(18).fill(0), status: "unavailable" }),
  );
  stop();
  stop();
  await waitFor(() => expect(heard.at(-1)).toBe("bye"));
  expect(heard.slice(0, 2)).toEqual(["hello", "presence"]);
  expect(heard.filter((kind) => kind === "bye")).toHaveLength(1);
});
