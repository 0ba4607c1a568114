/** Stands in for the host where the page runs without one: the same rules, but nothing is remembered. */
import type { KFNative, PlayerWindowRole, PlayerWindowState110, WindowRole } from "../../shared/bridge";
import { sequence } from "../../shared/player-editions120";
import { allowedWindows110, defaultWorkspace110 } from "./workspace-state";

export type WindowHost = Pick<
  KFNative,
  "confirmWindow120" | "hidePlayerWindows120" | "openSpectrum1605" | "selectWindowMode110" | "windowState110"
>;

export interface OwnWindows extends WindowHost {
  /** Which pop-ups are open. */
  noteOpen(roles: PlayerWindowRole[]): void;
}

interface OwnWindowsOptions {
  closePopUps(): void;
  onChange(state: PlayerWindowState110): void;
}

const LOOK_INTERVAL_MS = 200;

export function createOwnWindows({ closePopUps, onChange }: OwnWindowsOptions): OwnWindows {
  let state = defaultWorkspace110;
  let spectrum: Window | null = null;

  function change(next: Partial<PlayerWindowState110>): PlayerWindowState110 {
    state = { ...state, ...next };
    state.allowed = allowedWindows110(state.mode, state.confirmed);
    const isOpen = (role: WindowRole) =>
      role === "main" || (role === "spectrum" ? state.spectrum : state.open.some((open) => open === role));
    state.positions = Object.fromEntries(
      sequence.filter(isOpen).map((role) => [role, state.confirmed.includes(role) ? "confirmed" : "pending"]),
    );
    onChange(state);
    return state;
  }

  function hide(): void {
    closePopUps();
    spectrum?.close();
    spectrum = null;
    if (state.spectrum) change({ spectrum: false });
  }

  function mayConfirm(role: WindowRole): boolean {
    const place = (sequence as readonly WindowRole[]).indexOf(role);
    const earlier = sequence.slice(0, Math.max(0, place));
    return state.mode === "dj" && place >= 0 && earlier.every((each) => state.confirmed.includes(each));
  }

  return {
    windowState110: () => state,
    hidePlayerWindows120: hide,
    noteOpen: (open) => void change({ open }),

    selectWindowMode110(mode) {
      hide();
      return change({ mode });
    },

    confirmWindow120(role) {
      if (!mayConfirm(role)) return state;
      return change({
        confirmed: sequence.filter((each) => each === role || state.confirmed.includes(each)),
      });
    },

    openSpectrum1605() {
      const address = new URL(location.pathname, location.href);
      address.search = `?spectrum1605=1&lang=${document.documentElement.lang}`;
      spectrum = window.open(address, "kf-spectrum1605", "popup,width=1200,height=820");
      if (!spectrum) return;
      change({ spectrum: true });
      const looking = setInterval(() => {
        if (spectrum && !spectrum.closed) return;
        clearInterval(looking);
        if (state.spectrum) change({ spectrum: false });
      }, LOOK_INTERVAL_MS);
    },
  };
}
