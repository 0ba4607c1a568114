/** All that the display window's page can reach of the host: its own full screen, and its end. */
import { contextBridge, ipcRenderer } from "electron";
import { type KFSpectrum1605, SPECTRUM_HOST_CHANNELS, SPECTRUM_WINDOW_EVENT } from "../shared/spectrum";

/** What this script needs of its page; host code is compiled without a page's types. */
declare const window: EventTarget;

const { control, state, window: windowChannel } = SPECTRUM_HOST_CHANNELS;
const bridge: KFSpectrum1605 = {
  fullscreenState: () => ipcRenderer.sendSync(state) === true,
  fullscreen: () => ipcRenderer.send(control, "fullscreen"),
  close: () => ipcRenderer.send(control, "close"),
};
contextBridge.exposeInMainWorld("KFSpectrum1605", Object.freeze(bridge));

ipcRenderer.on(windowChannel, (_event, detail?: { fullscreen?: unknown }) => {
  if (typeof detail?.fullscreen === "boolean") {
    window.dispatchEvent(new CustomEvent(SPECTRUM_WINDOW_EVENT, { detail }));
  }
});
