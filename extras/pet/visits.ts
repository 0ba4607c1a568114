/** Decides when the guest comes and what it does, tells all windows of it, and sees to its sounds. */
import { useEffect, useState } from "react";
import type { VisitMode } from "../../records/settings/preferences";
import type { PetWindowRect2000 } from "../../shared/bridge";
import { readStored, writeStored } from "../../ui/shell/base/storage";
import { createStore, type Store } from "../../ui/shell/base/store";
import { isSpectrumAudioActive1605, subscribeSpectrumActivity1605 } from "../spectrum/engine";
import { buildPetScene2000 } from "./scenes";
import { playGrowl2000, playImpactThud2000 } from "./sounds";
import {
  normalizePetRooms2000,
  PET_CHANNEL,
  type PetMessage,
  type PetRole,
  type PetVisit2000,
  petScenes2000,
} from "./visit";

export interface PetVisitsInput {
  mode: VisitMode;
  /** Whether the mode is stored now. */
  save(mode: VisitMode): boolean;
  /** The player's page is shown. */
  player: boolean;
  growl: boolean;
  halloween: boolean;
  /** The start page is shown, with the collection behind it. */
  home: boolean;
}

export interface PetVisits {
  readonly state: Pick<Store<{ visit: PetVisit2000 | undefined }>, "get" | "subscribe">;
  dismiss(): void;
  /** Stores how often the guest comes; with a greeting it comes at once. */
  chooseMode(mode: VisitMode, greet?: boolean): void;
}

interface PetVisitsLife extends PetVisits {
  start(scene?: PetVisit2000["scene"]): void;
  /** One visit in each period, until the returned function is called. */
  schedule(mode: VisitMode): () => void;
  /** To be asked with each change of the preferences. */
  setGrowl(on: boolean): void;
  /** What `chooseMode` needs to know. */
  use(input: Pick<PetVisitsInput, "save" | "player">): void;
}

const MINUTE = 60_000;
const PERIODS: Readonly<Record<VisitMode, number>> = { off: 0, normal: 120 * MINUTE, often: 60 * MINUTE };
const SOONEST_MS = 20_000;
/** All windows hear of a visit before it begins. */
const NOTICE_MS = 64;
const AFTER_LAST_STEP_MS = 50;

const between = (least: number, most: number) => least + Math.random() * (most - least);
const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(Math.random() * items.length)] as Item;

/** The guest is heard only where nothing else is. */
const petEffectsAllowed2000 = () => !isSpectrumAudioActive1605();

function petRooms(): PetWindowRect2000[] {
  if (window.KFNative?.petWindows2000) return normalizePetRooms2000(window.KFNative.petWindows2000());
  const { innerHeight: h, innerWidth: w, screenX: x, screenY: y } = window;
  return normalizePetRooms2000([{ role: "main", x, y, w, h }]);
}

function createPetVisits(): PetVisitsLife {
  const state = createStore<{ visit: PetVisit2000 | undefined }>({ visit: undefined });
  let input: Pick<PetVisitsInput, "save" | "player"> | undefined;
  let last: { scene: PetVisit2000["scene"]; start: PetRole } | undefined;
  let growls = true;
  let intro: number | undefined;
  /** Ends all that belongs to the running visit. */
  let running: AbortController | undefined;
  let stopSound = () => {};
  /** Raised with each end of a sound, so that one that begins late can tell. */
  let soundGeneration = 0;

  function silence(): void {
    soundGeneration++;
    stopSound();
    stopSound = () => {};
  }

  function forgetIntro(): void {
    window.clearTimeout(intro);
    intro = undefined;
    window.removeEventListener("keydown", leaveOnEscape);
  }

  function leaveOnEscape({ key }: KeyboardEvent): void {
    if (key === "Escape") dismiss();
  }

  function dismiss(): void {
    forgetIntro();
    running?.abort();
    running = undefined;
    silence();
    state.set({ visit: undefined });
  }

  function start(chosen?: PetVisit2000["scene"]): void {
    // A page that knows only itself has nothing to show while it is hidden.
    if (!window.KFNative?.petWindows2000 && document.hidden) return;
    dismiss();
    const rooms = petRooms();
    if (rooms.length === 0) return;
    const scene = chosen ?? oneOf(petScenes2000.filter((each) => each !== last?.scene));
    const roles = rooms.map(({ role }) => role);
    const others = roles.filter((role) => role !== last?.start);
    const greetsHere = scene === "intro" && roles.includes("main");
    const role = greetsHere ? "main" : oneOf(others.length > 0 ? others : roles);
    last = { scene, start: role };
    run({
      id: crypto.randomUUID(),
      scene,
      seed: crypto.getRandomValues(new Uint32Array(1))[0] as number,
      start: role,
      count: scene === "patrol" ? oneOf([1, 2, rooms.length]) : 1,
      rooms,
      at: Date.now() + NOTICE_MS,
    });
  }

  function run(visit: PetVisit2000): void {
    running = new AbortController();
    const { signal } = running;
    state.set({ visit });
    tellWindows(visit, signal);
    window.addEventListener("keydown", leaveOnEscape, { signal });
    const later = (time: number, act: () => void) => {
      const timer = window.setTimeout(act, Math.max(0, time - Date.now()));
      signal.addEventListener("abort", () => window.clearTimeout(timer));
    };
    const mayBeHeard = () => growls && petEffectsAllowed2000() && !signal.aborted;
    const forgetActivity = subscribeSpectrumActivity1605(() => {
      if (!petEffectsAllowed2000()) silence();
    });
    signal.addEventListener("abort", forgetActivity);

    const isStill = matchMedia("(prefers-reduced-motion: reduce)").matches;
    let time = visit.at;
    for (const { duration, effect } of buildPetScene2000(visit, undefined, -1, undefined, isStill)) {
      if (effect) later(time, () => void sound(effect, mayBeHeard));
      time += duration;
    }
    later(time + AFTER_LAST_STEP_MS, dismiss);
  }

  async function sound(effect: "growl" | "impact", mayBeHeard: () => boolean): Promise<void> {
    silence();
    if (!mayBeHeard()) return;
    if (effect === "impact") {
      stopSound = playImpactThud2000();
      return;
    }
    const own = soundGeneration;
    const { started, stop } = await playGrowl2000(mayBeHeard);
    if (!started) return;
    if (own === soundGeneration && mayBeHeard()) stopSound = stop;
    else stop();
  }

  /** The display window has a page of its own. It may come during the visit, or send the guest away. */
  function tellWindows(visit: PetVisit2000, signal: AbortSignal): void {
    if (typeof BroadcastChannel === "undefined") return;
    const channel = new BroadcastChannel(PET_CHANNEL);
    const tell = (message: PetMessage) => channel.postMessage(message);
    channel.onmessage = ({ data }: MessageEvent<PetMessage | undefined>) => {
      if (data?.kind === "hello") tell({ kind: "visit", visit });
      if (data?.kind === "dismiss" && data.id === visit.id) dismiss();
    };
    signal.addEventListener("abort", () => {
      tell({ kind: "clear" });
      channel.close();
    });
    tell({ kind: "visit", visit });
  }

  return {
    state,
    dismiss,
    start,

    use(next) {
      input = next;
    },

    setGrowl(on) {
      growls = on;
      if (!on) silence();
    },

    chooseMode(mode, greet = false) {
      if (!input?.save(mode)) return;
      if (mode === "off" || !greet || !input.player) return;
      forgetIntro();
      window.addEventListener("keydown", leaveOnEscape);
      intro = window.setTimeout(() => start("intro"), between(5000, 10_000));
    },

    schedule(mode) {
      const period = PERIODS[mode];
      let timer: number;
      function begin(): void {
        const wait = between(SOONEST_MS, period);
        timer = window.setTimeout(() => {
          const isBusy = document.querySelector(".backdrop, [aria-modal='true']") !== null;
          if (!state.get().visit && intro === undefined && !isBusy) start();
          timer = window.setTimeout(begin, period - wait);
        }, wait);
      }
      begin();
      return () => window.clearTimeout(timer);
    },
  };
}

/** The one guest of the main window. */
export function usePetVisits2000({ growl, halloween, home, mode, player, save }: PetVisitsInput): PetVisits {
  const [visits] = useState(createPetVisits);
  const isOn = mode !== "off";
  useEffect(() => visits.use({ player, save }), [player, save, visits]);
  useEffect(() => visits.setGrowl(growl), [growl, visits]);
  useEffect(() => {
    return player && isOn ? visits.schedule(mode) : undefined;
  }, [isOn, mode, player, visits]);
  // Whoever leaves the player or switches the guest off doesn't want to see it any longer.
  useEffect(() => (player ? visits.dismiss : undefined), [player, visits]);
  useEffect(() => (isOn ? visits.dismiss : undefined), [isOn, visits]);
  useEffect(() => {
    if (home && halloween && isFirstHalloween()) visits.start("impact");
  }, [halloween, home, visits]);
  useEffect(() => {
    const listening = new AbortController();
    const on = (event: string, react: () => void) =>
      window.addEventListener(event, react, { signal: listening.signal });
    on("kf-krallmor1605-visit", () => visits.start());
    on("kf-halloween1605-preview", () => visits.start("impact"));
    return () => {
      listening.abort();
      visits.dismiss();
    };
  }, [visits]);
  return visits;
}

/** Whether it is Halloween and nobody has seen it this year. From now on somebody has. */
function isFirstHalloween(): boolean {
  const today = new Date();
  if (today.getMonth() !== 9 || today.getDate() !== 31) return false;
  const key = `kf-halloween1605-${today.getFullYear()}`;
  return readStored(key) === null && writeStored(key, "shown");
}
