/** What the desktop puts around and beside its scripts in a page. */
type PageMessage = import("../page-messages").PageMessage;

declare const desktop: import("../page-messages").PageSettings;

interface ElectronModule {
  contextBridge: { exposeInMainWorld(name: string, api: object): void };
  ipcRenderer: {
    send(channel: string, ...args: unknown[]): void;
    sendSync(channel: string, ...args: unknown[]): unknown;
    on(channel: string, listener: (event: object, ...args: unknown[]) => void): unknown;
  };
}
/** The program's own preload script, where the window has one. */
declare const preload: ((require: (name: "electron") => ElectronModule) => void) | undefined;

/** Bindings of the DevTools protocol: calls that wait for nothing. */
declare function desktopTell(text: string): void;
declare function toolTell(text: string): void;

/** Events in which the two worlds of a page hand values over; all their names begin in the same way. */
interface Window {
  addEventListener(
    type: `${typeof desktop.crossing}-${string}`,
    listener: (event: CustomEvent) => void,
  ): void;
}
