/** The one music player of the program, as long as its page is there. */
import { useEffect, useState } from "react";
import { registerLocalPlayer1990 } from "../../extras/local-player";
import { readStored, writeStored } from "../shell/base/storage";
import { createMusicPlayerEngine, type MusicPlayerEngine1500, PLAYER_COMMANDS } from "./engine/engine";
import { initialPlayerState, type MusicPlayerState1500, type ResolveSource } from "./engine/player";
import { onMusicProgress1500, requestMusic1500 } from "./request";

const PLAYED_TITLES_KEY = "kf-played-titles3100";
const PLAYER_TIMEOUT_MS = 45_000;

/** The player's operations, and its state to look at; also while no player is mounted. */
export interface PlayerFacade1500
  extends Omit<MusicPlayerEngine1500, "getState" | "subscribe" | "dispose" | "outputVolume1990"> {
  getState(): MusicPlayerState1500;
  subscribe(listener: () => void): () => void;
}

const OPERATIONS = [...PLAYER_COMMANDS, "setVolume", "resetPlayedTitles"] as const;
type Operation = (typeof OPERATIONS)[number];

interface SourceSwitches {
  sourceEnabled3000?: unknown;
  sourceRevision3000?: unknown;
}

function createPlayerFacade(): {
  player: PlayerFacade1500;
  mount(resolve: ResolveSource): () => void;
} {
  const listeners = new Set<() => void>();
  let engine: MusicPlayerEngine1500 | undefined;
  const tell = () => {
    for (const listener of [...listeners]) listener();
  };

  /** Screens are drawn before there is a player, so each operation looks for it when it is called. */
  function forward(name: Operation): (...values: never[]) => unknown {
    return (...values) => {
      if (!engine) throw new Error("Music player is not mounted");
      return (engine[name] as (...values: never[]) => unknown)(...values);
    };
  }
  const forwarded = Object.fromEntries(OPERATIONS.map((name) => [name, forward(name)]));
  const player: PlayerFacade1500 = {
    ...(forwarded as unknown as Pick<PlayerFacade1500, Operation>),
    getState: () => engine?.getState() ?? initialPlayerState,
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };

  function mount(resolve: ResolveSource): () => void {
    const mounted = createMusicPlayerEngine(resolve, {
      loadTimeoutMs: PLAYER_TIMEOUT_MS,
      recoveryTimeoutMs: PLAYER_TIMEOUT_MS,
      initialPlayedTitles: Number(readStored(PLAYED_TITLES_KEY) ?? 0),
      onPlayedTitles: (count) => writeStored(PLAYED_TITLES_KEY, String(count)),
    });
    const unregister = registerLocalPlayer1990(mounted);
    engine = mounted;
    const unsubscribe = mounted.subscribe(tell);

    let applied = -1;
    const apply = ({ sourceEnabled3000: enabled, sourceRevision3000 = 0 }: SourceSwitches) => {
      const revision = Number(sourceRevision3000);
      if (typeof enabled !== "object" || enabled === null || !(revision >= applied)) return;
      applied = revision;
      mounted.setSources3000(enabled as Record<string, unknown>);
    };
    const unhear = onMusicProgress1500(apply);
    requestMusic1500("status").then(
      ({ settings }) => {
        if (engine === mounted) apply(settings);
      },
      () => undefined,
    );
    window.addEventListener("kf-music-retry1970", mounted.retryPrepared1970);
    tell();

    return () => {
      unregister();
      unhear();
      window.removeEventListener("kf-music-retry1970", mounted.retryPrepared1970);
      unsubscribe();
      mounted.dispose();
      if (engine !== mounted) return;
      engine = undefined;
      tell();
    };
  }

  return { player, mount };
}

/** The player, which lives as long as the calling screen and its resolver. */
export function useMusicPlayer1500(resolve: ResolveSource): PlayerFacade1500 {
  const [{ mount, player }] = useState(createPlayerFacade);
  useEffect(() => mount(resolve), [mount, resolve]);
  return player;
}
