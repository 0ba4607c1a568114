import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { createStore } from "../../shell/base/store";
import { initialPlayerState } from "../engine/player";
import type { MusicPage } from "../page/state";
import { MusicPageContext } from "../screens/context";
import { ManualFader110 } from "./manual-fader";

test("a drag to the other side completes the fade once, and keys always count", () => {
  const state = createStore({ ...initialPlayerState, manualReady110: true, faderOrigin120: 0 as 0 | 1 });
  const moves: number[] = [];
  const player = {
    getState: state.get,
    subscribe: state.subscribe,
    setManualFade110: (share: number) => moves.push(share),
  };
  const page = { player, language: () => "de", text: vi.fn() } as unknown as MusicPage;
  const box = document.body.appendChild(document.createElement("div"));
  const view = createRoot(box);
  flushSync(() =>
    view.render(
      <MusicPageContext value={page}>
        <ManualFader110 />
      </MusicPageContext>,
    ),
  );
  const slider = box.querySelector("input") as HTMLInputElement;
  const point = (type: string) => slider.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  function move(...values: number[]): number[] {
    const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set;
    for (const value of values) {
      setValue?.call(slider, String(value));
      slider.dispatchEvent(new Event("input", { bubbles: true }));
    }
    return moves.splice(0);
  }

  point("pointerdown");
  expect(move(40, 100, 60)).toEqual([0.4, 1]);
  point("pointerup");
  expect(move(60)).toEqual([0.6]);
  flushSync(() => state.set({ faderOrigin120: 1, faderPosition120: 1 }));
  expect(move(75, 0)).toEqual([0.25, 1]);
  flushSync(() => state.set({ faderAutomatic120: true }));
  expect(slider.disabled).toBe(true);
  flushSync(() => view.unmount());
  box.remove();
});
