/**
 * Whether the window of this page shows. The page itself can't tell: for its timers to run freely, Electron calls it
 * visible while it is minimised, too. So the host says it.
 */
import type { StartupState } from "../../../shared/bridge";
import { SPECTRUM_WINDOW_EVENT, type SpectrumWindowState } from "../../../shared/spectrum";
import { createStore } from "./store";

export const windowShown = createStore({ shown: true });

const take = (event: Event) => {
  const { shown } = (event as CustomEvent<StartupState | SpectrumWindowState>).detail;
  windowShown.set({ shown });
};
for (const name of ["kf-app-state", SPECTRUM_WINDOW_EVENT]) window.addEventListener(name, take);
