import { Profiler } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { SpectrumPlayback1605 } from "../../shared/spectrum";
import { AudioSpectrum1605 } from "./audio-spectrum";
import { isSpectrumFrameWatched, showSpectrumFrame, zeroFrame } from "./frames";
import { eqReactionStore3100 } from "./reaction";

const box = document.body.appendChild(document.createElement("div"));
const view = createRoot(box);
let drawn = 0;
afterEach(() => flushSync(() => view.render(null)));

async function open(expanded: boolean): Promise<void> {
  showSpectrumFrame(zeroFrame("idle"));
  flushSync(() =>
    view.render(
      <Profiler id="figure" onRender={() => drawn++}>
        <AudioSpectrum1605 lang="de" expanded={expanded} caption="Frequenzanzeige" />
      </Profiler>,
    ),
  );
  await expect.poll(isSpectrumFrameWatched).toBe(true);
}

const live = (level: number, playback?: SpectrumPlayback1605) =>
  showSpectrumFrame({ bands: Array(18).fill(level), peaks: Array(18).fill(0.75), status: "live", playback });

test("bars move with every frame without drawing the figure again, and rest where nobody sees them", async () => {
  await open(false);
  flushSync(() => live(0.1));
  drawn = 0;
  for (let level = 0.2; level < 0.6; level += 0.1) live(level);
  await expect
    .poll(() => box.querySelector<HTMLElement>(".rail")?.style.backgroundSize)
    .toBe("100% 2px, 100% 50%");
  expect(drawn).toBe(0);
  expect(box.querySelector(".state")?.textContent).toBe("Wiedergabe");
  box.hidden = true;
  await expect.poll(isSpectrumFrameWatched).toBe(false);
  box.hidden = false;
  await expect.poll(isSpectrumFrameWatched).toBe(true);
  // A minimised window calls its page visible.
  for (const shown of [false, true]) {
    const detail = { launchId: "1", foreground: shown, shown };
    window.dispatchEvent(new CustomEvent("kf-app-state", { detail }));
    await expect.poll(isSpectrumFrameWatched).toBe(shown);
  }
});

test("where the system asks for less motion, only the large figure moves, which one opens on purpose", async () => {
  const asked = vi.spyOn(window, "matchMedia").mockReturnValue({ matches: true } as MediaQueryList);
  await open(true);
  flushSync(() => view.render(<AudioSpectrum1605 lang="de" caption="Frequenzanzeige" />));
  await expect.poll(isSpectrumFrameWatched).toBe(false);
  asked.mockRestore();
});

test("the large figure tells what plays and for how long, and its slider sets every window's reaction", async () => {
  await open(true);
  const title = {
    recordId: "a",
    title: "Abendrot",
    artist: "Mira Tal",
    playing: true,
    loading: false,
    radio: false,
  };
  const shown = (playback?: SpectrumPlayback1605) => {
    flushSync(() => live(0.5, playback));
    return [".now-playing strong", ".now-playing .number"].map(
      (part) => box.querySelector(part)?.textContent,
    );
  };
  expect([
    shown({ ...title, elapsed: 59.9, duration: 3671 }),
    shown({ ...title, artist: "", elapsed: 83, duration: 0 }),
    shown({ ...title, title: "", elapsed: 0, duration: 0, radio: true }),
    shown(),
  ]).toEqual([
    ["Mira Tal · Abendrot", "0:59 / 1:01:11"],
    ["Abendrot", "1:23 / —"],
    ["—", "0:00 / LIVE"],
    ["—", "— / —"],
  ]);
  eqReactionStore3100.save(50);
  box.querySelector("input")?.focus();
  await userEvent.keyboard("{ArrowRight}");
  expect([eqReactionStore3100.get(), localStorage.getItem("kf-eq-reaction3100")]).toEqual([55, "55"]);
  for (const [text, value] of [
    ["abc", 50],
    ["37.4", 37],
    ["180", 100],
    ["", 50],
    [null, 50],
  ] as const) {
    eqReactionStore3100.save(0);
    window.dispatchEvent(new StorageEvent("storage", { key: "kf-eq-reaction3100", newValue: text }));
    expect(eqReactionStore3100.get()).toBe(value);
  }
});
