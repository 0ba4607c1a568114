/**
 * The bridge between page and host: every operation, channel and event, in one place for the host, the preload
 * script and the page.
 */
import type { Language } from "./languages";
import type { LongText } from "./long-text";
import type { MusicProgress1500 } from "./music";

export const APP_ORIGIN = "app://klangfach";

export interface AppInfo {
  appId: string;
  version: string;
  versionCode: number;
  platform: "windows";
  nativeBridge: 4;
  displayVersion: string;
  languageBootstrap: LanguageBootstrap;
  cloudFolder: true;
  directCloudLogin: false;
  /** Only where the system can't speak and listen. */
  speech?: false;
}

export interface LanguageBootstrap {
  language: Language;
  confirmed: boolean;
}

export interface StartupState {
  launchId: string;
  foreground: boolean;
  /** Somebody may see it: it isn't minimised. Electron calls its page visible all the same. */
  shown: boolean;
}

export type WindowMode = "r2" | "dj";
export type PlayerWindowRole = "library" | "queue" | "radio";
export type WindowRole = "main" | "spectrum" | PlayerWindowRole;

export interface PlayerWindowState110 {
  mode: WindowMode;
  confirmed: WindowRole[];
  allowed: WindowRole[];
  spectrum: boolean;
  preferred: Partial<Record<WindowRole, boolean>>;
  open: PlayerWindowRole[];
  layoutKey: string;
  positions: Partial<Record<WindowRole, "pending" | "confirmed">>;
}

/** A visible window's content area in device-independent screen pixels. */
export interface PetWindowRect2000 {
  role: Exclude<WindowRole, "radio">;
  x: number;
  y: number;
  w: number;
  h: number;
}

export type PrintOrientation = "portrait" | "landscape";

/** The operations that the main window's page may call on the host. */
export interface KFNative {
  appInfo(): string;
  startupState(): string;
  confirmLanguage3000(lang: string): boolean;
  windowState110(): PlayerWindowState110;
  selectWindowMode110(mode: WindowMode): PlayerWindowState110;
  confirmWindow120(role: WindowRole): PlayerWindowState110;
  petWindows2000(): PetWindowRect2000[];
  inflateXlsx1010(base64: string, expected: number): string;
  hidePlayerWindows120(): void;
  openSpectrum1605(): void;
  startListening(lang: string): void;
  startListeningRequest(lang: string, requestId: string): void;
  stopListening(): void;
  speak(text: string, lang: string): void;
  speakRequest(text: string, lang: string, requestId: string): void;
  stopSpeaking(): void;
  exportFile(name: string, content: string, mime: string): void;
  exportFileBytes(name: string, base64: string, mime: string): void;
  importFile(): void;
  printDocument(html: string, title: string, orientation: PrintOrientation, requestId: string): void;
  cancelPrintDocument(requestId: string): void;
  closeApp(): void;
  musicRequest1500(id: string, json: string): void;
  pathRequest1950(id: string, json: string): void;
  radioRequest1980(id: string, json: string): void;
  coverRequest1200(id: string, json: string): void;
  lanRequest1020(id: string, json: string): void;
  updateRequest1020(id: string, json: string): void;
  cloudRequest(id: string, json: string): void;
  discogsRequest(id: string, json: string): void;
}

interface Operation<Arguments extends unknown[]> {
  channel: `kf:${string}`;
  /** A blocking operation returns the host's answer; the others answer by event or not at all. */
  blocking: boolean;
  /** The arguments as they travel, where they differ from those of the call. */
  pack?: (...args: Arguments) => unknown[];
}

type BridgeOperations = {
  readonly [Name in keyof KFNative]: Operation<Parameters<KFNative[Name]>>;
};

export const BRIDGE_OPERATIONS: BridgeOperations = {
  appInfo: { channel: "kf:info", blocking: true },
  startupState: { channel: "kf:startup", blocking: true },
  confirmLanguage3000: { channel: "kf:language-confirmed3000", blocking: true },
  windowState110: { channel: "kf:window-state110", blocking: true },
  selectWindowMode110: { channel: "kf:window-mode110", blocking: true },
  confirmWindow120: { channel: "kf:window-confirm120", blocking: true },
  petWindows2000: { channel: "kf:pet-windows2000", blocking: true },
  inflateXlsx1010: { channel: "kf:inflate", blocking: true },
  hidePlayerWindows120: { channel: "kf:window-hide120", blocking: false },
  openSpectrum1605: { channel: "kf:spectrum-open1605", blocking: false },
  startListening: { channel: "kf:listen", blocking: false, pack: (lang) => [lang, ""] },
  startListeningRequest: { channel: "kf:listen", blocking: false },
  stopListening: { channel: "kf:stop-listen", blocking: false },
  speak: { channel: "kf:speak", blocking: false, pack: (text, lang) => [text, lang, ""] },
  speakRequest: { channel: "kf:speak", blocking: false },
  stopSpeaking: { channel: "kf:stop-speak", blocking: false },
  exportFile: { channel: "kf:export", blocking: false },
  exportFileBytes: { channel: "kf:export-bytes", blocking: false },
  importFile: { channel: "kf:import", blocking: false },
  printDocument: {
    channel: "kf:print",
    blocking: false,
    pack: (html, title, orientation, requestId) => [{ html, title, orientation, requestId }],
  },
  cancelPrintDocument: { channel: "kf:cancel-print", blocking: false },
  closeApp: { channel: "kf:close", blocking: false },
  musicRequest1500: { channel: "kf:music1500", blocking: false },
  pathRequest1950: { channel: "kf:paths1950", blocking: false },
  radioRequest1980: { channel: "kf:radio1980", blocking: false },
  coverRequest1200: { channel: "kf:cover1200", blocking: false },
  lanRequest1020: { channel: "kf:lan1020", blocking: false },
  updateRequest1020: { channel: "kf:update1020", blocking: false },
  cloudRequest: { channel: "kf:cloud", blocking: false },
  discogsRequest: { channel: "kf:discogs", blocking: false },
};

/** Channels that carry a request id and a JSON text and answer with one event each. */
interface RequestChannel {
  channel: `kf:${string}`;
  answer: BridgeEventName;
  /** Whether the id must be a plain request id; the two youngest channels take any short text. */
  strictId: boolean;
  /** The JSON text's limit in UTF-8 bytes. */
  limit: number;
}

const MEBIBYTE = 1024 * 1024;
/** Texts of 256 MiB may double in size when JSON escapes them. */
const MAX_ESCAPED_TEXT_BYTES = 512 * MEBIBYTE;

export const REQUEST_CHANNELS = {
  music: { channel: "kf:music1500", answer: "kf-music1500-result", strictId: true, limit: 16 * MEBIBYTE },
  paths: { channel: "kf:paths1950", answer: "kf-paths1950-result", strictId: true, limit: 16384 },
  radio: { channel: "kf:radio1980", answer: "kf-radio1980-result", strictId: true, limit: 4096 },
  cover: { channel: "kf:cover1200", answer: "kf-cover1200-result", strictId: true, limit: 8192 },
  lan: { channel: "kf:lan1020", answer: "kf-lan1020-result", strictId: false, limit: MAX_ESCAPED_TEXT_BYTES },
  update: { channel: "kf:update1020", answer: "kf-update1020-result", strictId: false, limit: 4096 },
  cloud: { channel: "kf:cloud", answer: "kf-cloud-result", strictId: true, limit: MAX_ESCAPED_TEXT_BYTES },
  discogs: { channel: "kf:discogs", answer: "kf-discogs-result", strictId: true, limit: 16384 },
} as const satisfies Record<string, RequestChannel>;
export type RequestChannelName = keyof typeof REQUEST_CHANNELS;

export function isRequestId(id: unknown, strict = true): id is string {
  if (typeof id !== "string") return false;
  return strict ? /^[A-Za-z0-9_-]{1,128}$/.test(id) : id.length <= 180;
}

/** An answer of a request channel; which failure fields there are depends on the channel. */
export type BridgeAnswer<Result = unknown> =
  | { requestId: string; success: true; result: Result }
  | { requestId: string; success: false; error?: string; code?: string; retryAfterSeconds?: number };

/** The events that reach the page, with their details. The bridge drops every other name. */
export interface BridgeEvents {
  "kf-native-ready": AppInfo;
  "kf-window-state110": PlayerWindowState110;
  "kf-window-mode-request110": { mode: WindowMode };
  "kf-window-close": Record<string, never>;
  "kf-app-state": StartupState;
  "kf-speech": { text: string; final: true; requestId: string };
  "kf-speech-end": { requestId: string };
  "kf-speech-error": { code: string; source: "recognition" | "tts"; requestId: string };
  /** The advice, for the person, comes where the system told why. */
  "kf-export": { success: true; name: string } | { success: false; error: string; advice?: string };
  "kf-import": { name: string; content: LongText; base64?: LongText };
  "kf-import-error": { message: string };
  /** With `saved` for a file: false as soon as it has a name, true when it is there. */
  "kf-print-started": { requestId: string; title: string; saved?: boolean };
  "kf-print-error": { code: string; requestId: string };
  "kf-music1500-result": BridgeAnswer;
  "kf-paths1950-result": BridgeAnswer;
  "kf-radio1980-result": BridgeAnswer;
  "kf-cover1200-result": BridgeAnswer;
  "kf-lan1020-result": BridgeAnswer;
  "kf-update1020-result": BridgeAnswer;
  "kf-cloud-result": BridgeAnswer;
  "kf-discogs-result": BridgeAnswer;
  "kf-music1500-progress": MusicProgress1500;
  "kf-radio1980-state": {
    station: string;
    token: string;
    playing: boolean;
    loading: boolean;
    errorCode: string;
  };
  "kf-lan1020-incoming": { id: string; payload: unknown };
}
export type BridgeEventName = keyof BridgeEvents;

export const BRIDGE_EVENTS: ReadonlySet<string> = new Set<BridgeEventName>([
  "kf-native-ready",
  "kf-window-state110",
  "kf-window-mode-request110",
  "kf-window-close",
  "kf-app-state",
  "kf-speech",
  "kf-speech-end",
  "kf-speech-error",
  "kf-export",
  "kf-import",
  "kf-import-error",
  "kf-print-started",
  "kf-print-error",
  "kf-music1500-result",
  "kf-paths1950-result",
  "kf-radio1980-result",
  "kf-cover1200-result",
  "kf-lan1020-result",
  "kf-update1020-result",
  "kf-cloud-result",
  "kf-discogs-result",
  "kf-music1500-progress",
  "kf-radio1980-state",
  "kf-lan1020-incoming",
]);

/**
 * Brings each of them into the page, as the JSON text of a `HostEvent`. The host's end in the page lives in a world of
 * its own, and whatever isn't a text would be copied anew for every listener.
 */
export const HOST_EVENT = "kf-host-event";
export interface HostEvent {
  name: string;
  detail: unknown;
}

/** Bring a long text piece by piece, ahead of the message that it belongs to: into the page, and out of it. */
export const HOST_TEXT = "kf-host-text";
export const PAGE_TEXT = "kf-page-text";
export const TEXT_CHANNEL = "kf:text";

/** Sends an event to the main window's page. Names outside `BridgeEvents` (there is one) never reach the page. */
export type EmitEvent = (name: string, detail?: unknown) => void;

/** A service of the host that answers the page's requests. */
export interface RequestService {
  request(fields: unknown): Promise<unknown>;
}
