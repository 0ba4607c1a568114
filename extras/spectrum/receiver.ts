/** The display window's end of the channel: it shows what the main window sends, and tells it that somebody looks. */

import { blackInks, themeNames } from "../../records/settings/theme-names";
import { SPECTRUM_CHANNEL, type SpectrumFrame1605, type SpectrumMessage } from "../../shared/spectrum";
import { windowShown } from "../../ui/shell/base/window-shown";
import { applyHeaderSettings1950 } from "../../ui/shell/preferences/header-settings";
import { getSpectrumFrame1605, isSpectrumFrame1605, showSpectrumFrame, zeroFrame } from "./frames";

const PRESENCE_INTERVAL_MS = 500;
/** After so long without a frame the main window counts as gone. */
const SILENCE_MS = 1200;

/** Works until the returned function is called. */
export function connectSpectrumReceiver1605(): () => void {
  if (typeof BroadcastChannel === "undefined") return () => {};
  const channel = new BroadcastChannel(SPECTRUM_CHANNEL);
  const tell = (kind: "hello" | "presence" | "bye") =>
    channel.postMessage({ kind } satisfies SpectrumMessage);
  let heardAt = Date.now();
  let wasReceived = false;
  let hasStopped = false;
  let pending: SpectrumFrame1605 | undefined;
  let redraw: number | undefined;

  function forgetRedraw(): void {
    if (redraw !== undefined) cancelAnimationFrame(redraw);
    redraw = undefined;
  }

  function showPending(): void {
    forgetRedraw();
    if (pending) showSpectrumFrame(pending);
    pending = undefined;
  }

  channel.onmessage = ({ data }: MessageEvent<SpectrumMessage | undefined>) => {
    if (hasStopped) return;
    if (data?.kind === "settings1950") applyHeaderSettings1950(data.settings);
    if (data?.kind !== "frame" || !isSpectrumFrame1605(data.frame)) return;
    wasReceived = true;
    heardAt = Date.now();
    takeColours(data.frame);
    pending = data.frame;
    // A picture that moves is drawn once for each refresh of the display.
    if (pending.status !== "live" || pending.bands.every((level) => level === 0)) showPending();
    else redraw ??= requestAnimationFrame(showPending);
  };
  const leave = () => tell("bye");
  window.addEventListener("pagehide", leave);
  tell("hello");

  // The main window analyses the sound only for somebody who looks.
  const forget = windowShown.subscribe(() => tell(windowShown.get().shown ? "presence" : "bye"));
  const timer = setInterval(() => {
    if (!windowShown.get().shown) {
      heardAt = Date.now();
      return;
    }
    tell("presence");
    const { playback, status } = getSpectrumFrame1605();
    const isShown = wasReceived && status === "unavailable" && !playback;
    if (Date.now() - heardAt <= SILENCE_MS || isShown) return;
    pending = undefined;
    forgetRedraw();
    heardAt = Date.now();
    showSpectrumFrame(zeroFrame("unavailable"));
  }, PRESENCE_INTERVAL_MS);

  return () => {
    if (hasStopped) return;
    hasStopped = true;
    forget();
    leave();
    window.removeEventListener("pagehide", leave);
    clearInterval(timer);
    forgetRedraw();
    channel.close();
  };
}

function takeColours({ blackInk, theme }: SpectrumFrame1605): void {
  const { dataset } = document.documentElement;
  if (theme !== dataset.theme && themeNames.some((name) => name === theme)) dataset.theme = theme;
  if (blackInk !== dataset.blackInk && blackInks.some((ink) => ink === blackInk)) dataset.blackInk = blackInk;
}
