/** The host's half of the bridge: one handler for each channel, heard only from the main window's own page. */
import { setImmediate as answerOthers } from "node:timers/promises";
import type { DesktopMessage, DesktopWindow } from "../desktop/desktop";
import {
  BRIDGE_EVENTS,
  BRIDGE_OPERATIONS,
  type BridgeEventName,
  type EmitEvent,
  type HostEvent,
  REQUEST_CHANNELS,
  type RequestChannelName,
  TEXT_CHANNEL,
} from "../shared/bridge";
import { errorMessage } from "../shared/errors";
import { objectOf } from "../shared/json";
import { isLanguage } from "../shared/languages";
import { createLongTexts, packLongTexts } from "../shared/long-text";
import { SPECTRUM_HOST_CHANNELS } from "../shared/spectrum";
import { isSpectrumUrl1605, isTrustedAppUrl } from "./addresses";
import type { FileDialogs } from "./file-dialogs";
import { inflateXlsx1010, MAX_TEXT_FILE_BYTES } from "./payloads";
import type { ProgramInfo } from "./program-info";
import { answerRequest } from "./request-channels";
import type { Host, HostState } from "./services";

interface BridgeOptions {
  host: Host;
  info: ProgramInfo;
  dialogs: FileDialogs;
  /** Opens the music library's start, which waits for the first language. */
  confirmSourceStartup3000: () => void;
  closeApp: () => void;
}

/** To look for long texts in all the others would take too long. */
const EVENTS_WITH_TEXTS: ReadonlySet<string> = new Set<BridgeEventName>([
  "kf-import",
  "kf-cloud-result",
  "kf-lan1020-result",
  "kf-lan1020-incoming",
]);

/** Events for a page that isn't there are lost; it asks for the current state when it comes. */
export function createEmit(state: HostState): EmitEvent {
  function send(channel: string, text: string): void {
    // Looked up at each call, because the window can close or be replaced between two pieces of a
    // long text.
    const window = state.mainWindow;
    if (!window || window.isDestroyed() || window.webContents.isDestroyed()) return;
    try {
      window.webContents.send(channel, text);
    } catch {
      // The page went at this very moment.
    }
  }

  // Sends the pieces before the event that names them, so the page can put the text together as
  // soon as the event arrives. The event goes last even though others may pass between the pieces;
  // a short event emitted later can therefore arrive earlier.
  async function sendWithTexts(event: HostEvent): Promise<void> {
    const { json, ahead } = packLongTexts(event);
    for (const { pieces } of ahead) {
      for (const piece of pieces) {
        send(TEXT_CHANNEL, piece);
        // Gives up the turn after each piece, or a long text would hold back every other message
        // until it was through.
        await answerOthers();
      }
    }
    send("kf:event", json);
  }

  return (name, detail = {}) => {
    // Services may emit names that concern only the host; these end here without an error.
    if (!BRIDGE_EVENTS.has(name)) return;
    const event: HostEvent = { name, detail };
    // Nobody waits for this promise, so its failure has to be caught here or it would be an
    // unhandled rejection.
    if (EVENTS_WITH_TEXTS.has(name)) sendWithTexts(event).catch((error: unknown) => report(name, error));
    else send("kf:event", JSON.stringify(event));
  };
}

export function registerBridge(options: BridgeOptions): void {
  const { host, info, dialogs } = options;
  const { state, services, emit } = host;
  const { messages } = host.desktop;
  const operations = BRIDGE_OPERATIONS;
  // One store for the whole bridge: the text channel fills it, requests and exports take from it
  // by name, and a new page empties it.
  const texts = createLongTexts(MAX_TEXT_FILE_BYTES);

  /** A page that asks waits for its answer, so there always is one: a refused sender gets the neutral value. */
  function answer(channel: string, neutral: unknown, work: (...args: unknown[]) => unknown): void {
    messages.on(channel, (event, ...args) => {
      // Set before the check, so that a refused sender and work that throws both leave the neutral
      // value in place.
      let value = neutral;
      try {
        // The value is handed over in the same turn, so `work` must be synchronous: a promise
        // would be passed on as the answer itself.
        if (comesFrom(state.mainWindow, event, isTrustedAppUrl)) value = work(...args);
      } catch (error) {
        report(channel, error);
      }
      event.returnValue = value;
    });
  }

  // For messages without a return value. A refused sender is dropped silently, and the `await`
  // brings a rejected promise to the same report as an error thrown at once.
  function listen(channel: string, work: (...args: unknown[]) => unknown): void {
    messages.on(channel, async (event, ...args) => {
      if (!comesFrom(state.mainWindow, event, isTrustedAppUrl)) return;
      try {
        await work(...args);
      } catch (error) {
        report(channel, error);
      }
    });
  }

  for (const name of Object.keys(REQUEST_CHANNELS) as RequestChannelName[]) {
    // `unpack` goes along so that names of long texts inside the JSON can be replaced by the texts
    // sent ahead.
    listen(REQUEST_CHANNELS[name].channel, (id, json) => answerRequest(host, name, id, json, texts.unpack));
  }

  answer(operations.appInfo.channel, "{}", () => JSON.stringify(info.appInfo()));
  answer(operations.startupState.channel, "{}", () => JSON.stringify(info.startupState()));
  // Bad data is an ordinary result here, so it is caught inside and not reported as a failure of
  // the bridge. The page gets the same shape as a refused sender does.
  answer(operations.inflateXlsx1010.channel, { success: false }, (base64, expected) => {
    try {
      return { success: true, base64: inflateXlsx1010(base64, expected) };
    } catch {
      return { success: false };
    }
  });
  answer(operations.confirmLanguage3000.channel, false, (language) => {
    // An unknown language changes nothing: "de-DE" gives `false` and the library's start stays
    // closed, while "el" passes.
    if (!isLanguage(language)) return false;
    // The language is stored before the start is opened, so whatever begins then finds it in
    // place.
    state.uiLanguage = language;
    state.languageChosen3000 = true;
    options.confirmSourceStartup3000();
    return true;
  });

  answer(operations.windowState110.channel, {}, info.windowState110);
  // Answers with the state as it is afterwards, not with the wish, so the page stays right when
  // the mode is refused or there is no service.
  answer(operations.selectWindowMode110.channel, {}, (mode) => {
    services.playerWindows?.selectWindowMode110(mode);
    return info.windowState110();
  });
  answer(operations.confirmWindow120.channel, {}, (role) => {
    services.playerWindows?.confirmWindow120(role);
    return info.windowState110();
  });
  answer(operations.petWindows2000.channel, [], () => services.playerWindows?.petWindows2000() ?? []);
  listen(operations.hidePlayerWindows120.channel, () => services.playerWindows?.hidePlayerWindows120());
  listen(operations.openSpectrum1605.channel, () => services.playerWindows?.openSpectrum100());

  // Gives the window only if the message comes from its own page, so the two handlers below need
  // no check of their own: with `undefined` they do nothing or answer `false`.
  function askingSpectrum(event: DesktopMessage): DesktopWindow | undefined {
    const spectrum = services.playerWindows?.spectrum();
    return comesFrom(spectrum, event, isSpectrumUrl1605) ? spectrum : undefined;
  }
  messages.on(SPECTRUM_HOST_CHANNELS.state, (event) => {
    event.returnValue = askingSpectrum(event)?.isFullScreen() ?? false;
  });
  // The action is compared with two fixed words and anything else is ignored.
  messages.on(SPECTRUM_HOST_CHANNELS.control, (event, action) => {
    const spectrum = askingSpectrum(event);
    if (action === "close") spectrum?.close();
    else if (action === "fullscreen") spectrum?.setFullScreen(!spectrum.isFullScreen());
  });

  // Only sets the language for now. Unlike `confirmLanguage3000` it doesn't count as a choice and
  // doesn't open the library's start.
  listen("kf:locale", (language) => {
    if (isLanguage(language)) state.uiLanguage = language;
  });
  // Pieces must arrive before the request that names their text; they get no answer.
  listen(TEXT_CHANNEL, (piece) => {
    if (typeof piece === "string") texts.take(piece);
  });
  // Runs for each newly loaded page. Old texts and voices end first, so nothing meant for the page
  // before reaches the new one after it has heard that the host is ready.
  listen("kf:ready", () => {
    // What its predecessor didn't finish.
    texts.clear();
    services.speech?.stopVoice("listen");
    services.speech?.stopVoice("speak");
    emit("kf-native-ready", info.appInfo());
    emit("kf-window-state110", info.windowState110());
  });

  listen(operations.startListeningRequest.channel, (language, requestId) => {
    const unavailable = { code: "unavailable", source: "recognition", requestId };
    // The error is sent when there is no service, but also if `voice` returns null or undefined.
    // It must therefore return something, such as its promise, or the page would hear an error for
    // speech that works.
    return services.speech?.voice("listen", language, requestId, "") ?? emit("kf-speech-error", unavailable);
  });
  listen(operations.speakRequest.channel, (text, language, requestId) => {
    const unavailable = { code: "tts-unavailable", source: "tts", requestId };
    return services.speech?.voice("speak", language, requestId, text) ?? emit("kf-speech-error", unavailable);
  });
  listen(operations.stopListening.channel, () => services.speech?.stopVoice("listen"));
  listen(operations.stopSpeaking.channel, () => services.speech?.stopVoice("speak"));

  // `claim` takes whatever the page sent: the content itself or the name of a text that went
  // ahead.
  listen(operations.exportFile.channel, (name, content) => dialogs.exportText(name, texts.claim(content)));
  listen(operations.exportFileBytes.channel, (name, base64) =>
    dialogs.exportBytes(name, texts.claim(base64)),
  );
  // Called without its object, so `importFile` can't rely on `this`.
  listen(operations.importFile.channel, dialogs.importFile);

  listen(operations.printDocument.channel, (request) => {
    // The markup is taken out because it may be only a name of a long text; it goes back in under
    // the same key once claimed.
    const { html, ...job } = objectOf(request);
    const printing = services.printing?.printDocument({ ...job, html: texts.claim(html) });
    // As with speech, a `printDocument` that returned nothing would be reported to the page as a
    // failure.
    return printing ?? emit("kf-print-error", { code: "print", requestId: job.requestId });
  });
  listen(operations.cancelPrintDocument.channel, (requestId) => {
    services.printing?.cancelPrintDocument(requestId);
  });
  listen(operations.closeApp.channel, options.closeApp);
}

/** Whether a message comes from a window's own page: its top frame, at an address that passes. */
function comesFrom(
  window: DesktopWindow | undefined,
  { sender, senderFrame }: DesktopMessage,
  isAllowed: (address: string) => boolean,
): boolean {
  if (!window || window.isDestroyed() || !senderFrame) return false;
  const page = window.webContents;
  try {
    // All three are needed: the first keeps out other windows, the second embedded frames in the
    // right window, and the third a top frame that has gone to another address.
    return sender === page && senderFrame === page.mainFrame && isAllowed(senderFrame.url);
  } catch {
    // The frame went while its message was on the way.
    return false;
  }
}

function report(channel: string, error: unknown): void {
  console.error(`DIZ bridge ${channel}:`, errorMessage(error));
}
