import { act, useState } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { VisitMode } from "../../records/settings/preferences";
import type { PetWindowRect2000 } from "../../shared/bridge";
import { setSpectrumPlayback1605 } from "../spectrum/engine";
import { PetSwitch2000 } from "./pet-switch";
import { buildPetScene2000 } from "./scenes";
import { synthesizeGrowl2000 } from "./sounds";
import type { PetVisit2000 } from "./visit";
import { type PetVisits, type PetVisitsInput, usePetVisits2000 } from "./visits";

const HOUR = 3_600_000;
const rooms: PetWindowRect2000[] = [
  { role: "main", x: 0, y: 0, w: 1200, h: 800 },
  { role: "queue", x: 1200, y: 0, w: 500, h: 800 },
];
const box = document.createElement("div");
let root: ReturnType<typeof createRoot>;
let visits: PetVisits;
/** All that began, in their order. */
let began: PetVisit2000[];
let sounds: AudioContext[];

beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  vi.useFakeTimers();
  localStorage.clear();
  document.body.append(box);
  root = createRoot(box);
  began = [];
  sounds = [];
  const Context = AudioContext;
  vi.stubGlobal(
    "AudioContext",
    class extends Context {
      constructor(options?: AudioContextOptions) {
        super(options);
        sounds.push(this);
      }
    },
  );
  window.KFNative = { petWindows2000: () => rooms };
});

afterEach(() => {
  act(() => root.unmount());
  box.remove();
  setSpectrumPlayback1605(undefined);
  delete window.KFNative;
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function Guest({ mode: first, ...input }: Partial<PetVisitsInput>) {
  const [mode, setMode] = useState<VisitMode>(first ?? "off");
  const save = (next: VisitMode) => {
    setMode(next);
    return true;
  };
  visits = usePetVisits2000({
    mode,
    save,
    player: true,
    growl: true,
    halloween: false,
    home: false,
    ...input,
  });
  return <PetSwitch2000 mode={mode} change={visits.chooseMode} lang="de" />;
}

const show = (input: Partial<PetVisitsInput> = {}) => act(() => root.render(<Guest {...input} />));

function follow(): void {
  visits.state.subscribe(() => {
    const { visit } = visits.state.get();
    if (visit) began.push(visit);
  });
}

const wait = (time: number) => act(() => vi.advanceTimersByTimeAsync(time));

test("one visit comes in each hour, never twice with the same scene, and none meets an open dialog", async () => {
  show({ mode: "often" });
  follow();
  for (let hour = 1; hour <= 12; hour++) {
    await wait(HOUR);
    expect(began.length).toBe(hour);
  }
  expect(began.some(({ scene }, index) => scene === began[index + 1]?.scene)).toBe(false);
  expect(new Set(began.map(({ start }) => start))).toEqual(new Set(["main", "queue"]));

  const dialog = document.createElement("div");
  dialog.className = "backdrop";
  document.body.append(dialog);
  await wait(HOUR);
  dialog.remove();
  expect(began).toHaveLength(12);
  await wait(HOUR);
  expect(began).toHaveLength(13);
  show({ mode: "often", player: false });
  await wait(5 * HOUR);
  expect(began).toHaveLength(13);
});

test("the switch greets with a visit, sends the guest away, and lets it come more often", async () => {
  show();
  follow();
  const button = box.querySelector("button") as HTMLButtonElement;
  const click = (detail: number) =>
    act(() => button.dispatchEvent(new MouseEvent("click", { bubbles: true, detail })));
  click(1);
  expect(button.textContent).toBe("Aus");
  await wait(400);
  expect(button.textContent).toBe("Ein");
  await wait(4500);
  expect(began).toEqual([]);
  await wait(5500);
  expect(began).toMatchObject([{ scene: "intro", start: "main" }]);
  // A key acts at once.
  click(0);
  expect(button.textContent).toBe("Aus");
  expect(visits.state.get().visit).toBeUndefined();

  click(1);
  click(2);
  expect(button.dataset.help1602).toBe("Ein Besuch pro Stunde.");
  window.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }));
  await wait(11_000);
  expect(began).toHaveLength(1);
});

test("a preview shows the guest although it is switched off, and it leaves when it is done", async () => {
  show({ player: false });
  follow();
  window.dispatchEvent(new Event("kf-krallmor1605-visit"));
  const visit = visits.state.get().visit as PetVisit2000;
  const length = buildPetScene2000(visit).reduce((sum, { duration }) => sum + duration, 0);
  await wait(length + 60);
  expect(visits.state.get().visit).toBe(visit);
  await wait(60);
  expect(visits.state.get().visit).toBeUndefined();
});

test("Halloween is shown once a year, on its day", async () => {
  vi.setSystemTime(new Date(2027, 9, 30, 12));
  show({ player: false, halloween: true, home: true });
  follow();
  show({ player: false, halloween: true, home: false });
  vi.setSystemTime(new Date(2027, 9, 31, 12));
  show({ player: false, halloween: true, home: true });
  expect(began).toMatchObject([{ scene: "impact" }]);
  show({ player: false, halloween: true, home: false });
  show({ player: false, halloween: true, home: true });
  expect(began).toHaveLength(1);
});

test("the guest is heard only in silence, and music ends its growl", async () => {
  const playing = {
    recordId: "1",
    title: "",
    artist: "",
    elapsed: 0,
    duration: 1,
    loading: false,
    radio: false,
  };
  const leap = () => window.dispatchEvent(new Event("kf-halloween1605-preview"));
  // By itself the growl is over within a second, which a busy page may not notice.
  const { start } = AudioBufferSourceNode.prototype;
  vi.spyOn(AudioBufferSourceNode.prototype, "start").mockImplementation(function (
    this: AudioBufferSourceNode,
  ) {
    this.loop = true;
    start.call(this);
  });
  show();
  setSpectrumPlayback1605({ ...playing, playing: true });
  leap();
  await wait(9000);
  expect(sounds).toEqual([]);
  setSpectrumPlayback1605(undefined);
  leap();
  await wait(100);
  vi.useRealTimers();
  await expect.poll(() => sounds[0]?.state).toBe("running");
  setSpectrumPlayback1605({ ...playing, playing: true });
  await expect.poll(() => sounds.map(({ state }) => state)).toEqual(["closed"]);
});

test("the growl is the same each time, as long at every rate, and begins and ends softly", () => {
  expect([48_000, 44_100, 192_000].map((rate) => synthesizeGrowl2000(rate).length)).toEqual([
    45_600, 41_895, 91_200,
  ]);
  const growl = synthesizeGrowl2000(48_000);
  expect(growl).toEqual(synthesizeGrowl2000(48_000));
  const loudest = (from: number, to: number) => Math.max(...growl.slice(from, to).map(Math.abs));
  expect(loudest(0, 500)).toBeLessThan(0.01);
  expect(loudest(45_100, 45_600)).toBeLessThan(0.01);
  expect(loudest(20_000, 26_000)).toBeGreaterThan(0.1);
});
