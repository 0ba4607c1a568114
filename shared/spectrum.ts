/**
 * What the spectrum's two windows and the host have in common. The main window analyses what sounds and sends it over a
 * broadcast channel; the display window only listens, and speaks to the host over a small bridge of its own.
 */
import type { Language } from "./languages";

/** Its title. */
export const SPECTRUM_WINDOW_TITLES: Readonly<Record<Language, string>> = {
  de: "Frequenzanzeige",
  en: "Frequency display",
  nl: "Frequentieweergave",
  fr: "Affichage des fréquences",
  es: "Visualización de frecuencias",
  pt: "Visualização de frequências",
  ru: "Частотный спектр",
  el: "Ένδειξη συχνοτήτων",
};

/** What the display window's page may ask of the host. */
export interface KFSpectrum1605 {
  fullscreenState(): boolean;
  fullscreen(): void;
  close(): void;
}

export interface SpectrumWindowState {
  fullscreen: boolean;
  /** False while it is minimised. */
  shown: boolean;
}

export const SPECTRUM_HOST_CHANNELS = {
  state: "kf:spectrum-state1605",
  control: "kf:spectrum-control1605",
  /** The host tells the page here what became of the window. */
  window: "kf:spectrum-window1605",
} as const;

/** The page's own event for the same. */
export const SPECTRUM_WINDOW_EVENT = "kf-spectrum1605-window";

export const SPECTRUM_BANDS = 18;

/** What plays, as every frame tells it. */
export interface SpectrumPlayback1605 {
  /** Null for the radio. */
  recordId: string | null;
  title: string;
  artist: string;
  /** Seconds. */
  elapsed: number;
  duration: number;
  playing: boolean;
  loading: boolean;
  radio: boolean;
}

export interface SpectrumFrame1605 {
  /** One number from 0 to 1 for each band. */
  readonly bands: readonly number[];
  readonly peaks?: readonly number[];
  readonly status: "idle" | "live" | "permission" | "unavailable";
  readonly peakDb?: number;
  readonly rmsDb?: number;
  readonly playback?: Readonly<SpectrumPlayback1605> | undefined;
  /** A display window listens. */
  readonly secondary?: boolean;
  readonly theme?: string;
  readonly blackInk?: string;
}

/** The name of the broadcast channel between the windows. */
export const SPECTRUM_CHANNEL = "kf-spectrum1605";

/** `Settings` are those of the display window's head. */
export type SpectrumMessage<Settings = unknown> =
  /** From the main window. */
  | { kind: "frame"; frame: SpectrumFrame1605 }
  | { kind: "settings1950"; settings: Settings }
  /** From the display window: it came, it is still there, it goes. */
  | { kind: "hello" }
  | { kind: "presence" }
  | { kind: "bye" };
