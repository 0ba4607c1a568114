/** What the parts of the player share: its state, its two audio elements, and each other's operations. */
import { CodedError } from "../../../shared/errors";
import type { LoudnessAnalyzer1950 } from "../loudness/analyzer";
import type { LoudnessGainGraph1950 } from "../loudness/gain-graph";
import type { LoudnessMeasurement1950 } from "../loudness/meter";
import type { PreparedPlayback } from "../request";
import type { Gapless } from "./gapless";
import type { Loading } from "./loading";
import type { Loudness } from "./loudness";
import type { ManualFader } from "./manual-fader";
import type { PlaybackControl } from "./playback-control";
import type { PlayedTitleCounter } from "./played-time";
import type { QueueOperations } from "./queue";
import type { RadioReturn } from "./radio-return";
import type { SlotOperations } from "./slots";
import type { Transitions } from "./transitions";

/** Where a title plays from: at least an address and the file's id. */
export type PlayerSource = Pick<PreparedPlayback, "url" | "locationId"> & Partial<PreparedPlayback>;

export type ResolveSource = (
  recordId: string,
  excludeLocationIds: string[],
  signal: AbortSignal,
  /** Somebody asks for the title anew: it may be there again. */
  fresh?: boolean,
) => Promise<PlayerSource>;

export type LoudnessStatus = "off" | "unavailable" | "pending" | "measuring" | "ready" | "unmeasured";

/** All that screens show of the player. Replaced as a whole, never changed. */
export interface MusicPlayerState1500 {
  readonly queue: readonly string[];
  /** -1 only while the queue is empty. */
  readonly index: number;
  readonly recordId: string | null;
  readonly playing: boolean;
  readonly loading: boolean;
  readonly currentTime: number;
  readonly duration: number;
  readonly playedTitles: number;
  readonly volume: number;
  /** Whole seconds; 0 switches the automatic crossfade off. */
  readonly crossfade: number;
  readonly usingFallback: boolean;
  readonly source?: PlayerSource | undefined;
  /** For the log; screens show texts of their own by the code. */
  readonly error?: string | undefined;
  readonly errorCode?: "timeout" | "unavailable" | "playback" | "recording_too_long" | undefined;
  readonly crossfading?: boolean;
  readonly albumMode?: boolean;
  readonly loudness1950?: boolean;
  readonly loudnessStatus1950?: LoudnessStatus;
  readonly loudnessGainDb1950?: number;
  readonly manualPosition110?: number;
  readonly manualPending110?: boolean;
  readonly manualReady110?: boolean;
  readonly faderOrigin120?: 0 | 1;
  readonly faderPosition120?: number;
  readonly faderAutomatic120?: boolean;
}

export const initialPlayerState: MusicPlayerState1500 = Object.freeze({
  queue: Object.freeze([]),
  index: -1,
  recordId: null,
  playing: false,
  loading: false,
  currentTime: 0,
  duration: 0,
  playedTitles: 0,
  volume: 1,
  crossfade: 0,
  usingFallback: false,
});

/** One audio element and the title that it was loaded for. */
export interface PlayerSlot1500 {
  readonly audio: HTMLAudioElement;
  recordId: string | null;
  index: number;
  source: PlayerSource | null;
  ready: boolean;
  /** A load or a start is under way. */
  inFlight: boolean;
  /** Seconds to go to once the element knows its length. */
  pendingSeek: number | null;
  /** Rises with every clearing and every attempt to load: whoever waited compares it. */
  token: number;
  cancelWait: (() => void) | null;
  bufferTimer: number | undefined;
  resolveAbort1970: AbortController | null;
  /** Names one playback, also over a recovery on another file. */
  historyId: string;
  historySent: boolean;
  playbackTime: PlayedTitleCounter;
  appliedLoudness1950: boolean | null;
  measurement1950: LoudnessMeasurement1950 | null;
  measurementTask1950: Promise<void> | null;
  measurementAbort1950: AbortController | null;
  measuring1950: boolean;
}

export interface PlayerFade1500 {
  readonly from: PlayerSlot1500;
  readonly to: PlayerSlot1500;
  readonly started: number;
  /** 0 for a fade by hand. */
  readonly seconds: number;
  readonly manual: boolean;
}

/** How far the next title is on its way. */
interface Transition {
  fade: PlayerFade1500 | null;
  /** Share of the next title while the user fades by hand. */
  manualPosition110: number | null;
  /** Loads the next title ahead. */
  preloadTask: Promise<void> | null;
  /** The place of a title that can't be loaded ahead, or -1. */
  preloadBlockedIndex: number;
  /** Rises when a fade that somebody asked for is out of date. */
  manualFadeRequest1800: number;
  /** Leaves the next title loaded. */
  endFade(): void;
  reset(): void;
}

export function createTransition(): Transition {
  const transition: Transition = {
    fade: null,
    manualPosition110: null,
    preloadTask: null,
    preloadBlockedIndex: -1,
    manualFadeRequest1800: 0,
    endFade() {
      transition.fade = null;
      transition.manualPosition110 = null;
    },
    reset() {
      transition.endFade();
      transition.preloadTask = null;
      transition.preloadBlockedIndex = -1;
      transition.manualFadeRequest1800 += 1;
    },
  };
  return transition;
}

export interface MusicPlayerOptions1500 {
  onPlayedTitles?: (count: number) => void;
  initialPlayedTitles?: number;
  /** Milliseconds of a clock that never goes back. */
  now?: () => number;
  setTimeout?: (run: () => void, milliseconds: number) => number;
  clearTimeout?: (timer: number | undefined) => void;
  setInterval?: (run: () => void, milliseconds: number) => number;
  clearInterval?: (timer: number | undefined) => void;
  /** Limit of one wait. */
  loadTimeoutMs?: number;
  /** Limit of all attempts of one load together. */
  recoveryTimeoutMs?: number;
  createAudio?: () => HTMLAudioElement;
  loudnessAnalysis?: LoudnessAnalyzer1950;
  playbackGain?: LoudnessGainGraph1950;
}

interface PlayerFields {
  readonly resolve: ResolveSource;
  readonly settings: Required<Omit<MusicPlayerOptions1500, "onPlayedTitles" | "initialPlayedTitles">>;
  readonly slots: readonly [PlayerSlot1500, PlayerSlot1500];
  state: MusicPlayerState1500;
  active: PlayerSlot1500;
  readonly transition: Transition;
  /** The user wants sound; `playing` says that it comes. */
  desiredPlaying: boolean;
  finishedRecordId: string | null;
  /** Rises with every command that makes what runs out of date. */
  epoch: number;
  disposed: boolean;
  pendingExclusion1970: string | null;
  pendingExclusionFade1970: boolean;
  readonly failedLocations: Map<string, Set<string>>;
  enabledSources3000: Readonly<Record<string, boolean>>;
  sourceGain1990: number;
  returnSlot1990: PlayerSlot1500 | null;
  gainUnavailable1950: boolean;

  publish(patch: Partial<MusicPlayerState1500>): void;
  standby(): PlayerSlot1500;
  /** Whether a step that waited may go on. */
  still(slot: PlayerSlot1500, epoch: number, token: number): boolean;
  setPlayedTitles(count: number): void;
}

export interface Player
  extends PlayerFields,
    SlotOperations,
    Loading,
    PlaybackControl,
    QueueOperations,
    Transitions,
    Gapless,
    ManualFader,
    RadioReturn,
    Loudness {}

/** The element has data for playing ahead. */
export const canPlayAhead = (audio: HTMLMediaElement): boolean => audio.readyState >= 3;
export const hasCurrentData = (audio: HTMLMediaElement): boolean => audio.readyState >= 2;

/** What elements and descriptors tell may be no number yet. */
export function seconds(value: unknown): number {
  return typeof value === "number" && Number.isFinite(value) && value >= 0 ? value : 0;
}

export const cancelledError = () => new CodedError("cancelled", "Playback operation cancelled");
/** The platform refuses sound that no gesture asked for. */
export const isRefused = (error: unknown): boolean =>
  error instanceof Error && error.name === "NotAllowedError";
