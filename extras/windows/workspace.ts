/** The player spread over several windows: what is open, what may open, and what can be drawn into. */
import { useEffect, useState } from "react";
import type { PlayerWindowRole, WindowMode, WindowRole } from "../../shared/bridge";
import { createStore, type Store } from "../../ui/shell/base/store";
import { createOwnWindows, type OwnWindows, type WindowHost } from "./own-windows";
import { createPopUps, type PopUpTargets } from "./pop-ups";
import { normalizeWorkspace110, type WorkspaceWindows } from "./workspace-state";

export interface WorkspaceState extends Omit<WorkspaceWindows, "open"> {
  /** The pop-ups that are open. */
  openRoles: PlayerWindowRole[];
  /** Where their content goes. */
  targets: PopUpTargets;
}

export interface PlayerWorkspace110 {
  readonly state: Pick<Store<WorkspaceState>, "get" | "subscribe">;
  /** Opens a window of the player's own, where it may open. */
  open(role: PlayerWindowRole, toFront?: boolean): void;
  /** Opens or raises the spectrum's window. */
  openEq(): void;
  select(mode: WindowMode): void;
  /** Keeps the place where a window stands now. */
  confirm(role: WindowRole): void;
}

interface WorkspaceLife extends PlayerWorkspace110 {
  /** The windows are there as long as the player's page is shown. */
  showPlayer(shown: boolean): void;
  /** Follows host and page until the returned function is called. */
  follow(): () => void;
}

function createWorkspace(): WorkspaceLife {
  let ownWindows: OwnWindows | undefined;
  const popUps = createPopUps((targets) => {
    state.set({ targets });
    ownWindows?.noteOpen(Object.keys(targets) as PlayerWindowRole[]);
  });
  const host = hostOfWindows();
  const state = createStore<WorkspaceState>({ ...fieldsOf(host.windowState110()), targets: {} });

  function hostOfWindows(): WindowHost {
    if (window.KFNative?.windowState110) return window.KFNative as WindowHost;
    ownWindows = createOwnWindows({ closePopUps: () => popUps.closeAll(), onChange: take });
    return ownWindows;
  }

  function take(value: unknown): void {
    state.set(fieldsOf(value));
  }

  const isAllowed = (role: WindowRole) => state.get().allowed.includes(role);
  const open: PlayerWorkspace110["open"] = (role, toFront = true) => {
    if (isAllowed(role)) popUps.open(role, toFront);
  };
  const openEq = () => {
    if (isAllowed("spectrum")) host.openSpectrum1605();
  };

  let isShown: boolean | undefined;
  /** What the last opening of windows was for. */
  let arranged = "";
  function arrange(): void {
    const { layoutKey, mode, openRoles, preferred, spectrum } = state.get();
    const wanted = isShown ? `${mode} ${layoutKey}` : "";
    if (isShown === undefined || wanted === arranged) return;
    arranged = wanted;
    if (preferred.spectrum && !spectrum) openEq();
    if (mode !== "dj") return;
    for (const role of ["library", "queue"] as const) {
      if (preferred[role] && !openRoles.includes(role)) open(role, false);
    }
  }

  return {
    state,
    open,
    openEq,
    select(mode) {
      if (mode !== state.get().mode) take(host.selectWindowMode110(mode));
    },
    confirm: (role) => take(host.confirmWindow120(role)),

    showPlayer(shown) {
      isShown = shown;
      if (shown) {
        arrange();
        return;
      }
      arranged = "";
      host.hidePlayerWindows120();
      // Whoever comes back at once must not meet windows that are just closing.
      popUps.closeAll();
      state.set({ openRoles: [], spectrum: false });
    },

    follow() {
      const hear = ({ detail }: WindowEventMap["kf-window-state110"]) => take(detail);
      const readAgain = () => take(host.windowState110());
      window.addEventListener("kf-window-state110", hear);
      window.addEventListener("kf-native-ready", readAgain);
      const ends = [state.subscribe(arrange), popUps.follow()];
      return () => {
        window.removeEventListener("kf-window-state110", hear);
        window.removeEventListener("kf-native-ready", readAgain);
        for (const end of ends) end();
      };
    },
  };
}

function fieldsOf(value: unknown): Omit<WorkspaceState, "targets"> {
  const { open, ...fields } = normalizeWorkspace110(value);
  return { ...fields, openRoles: open };
}

/** The one workspace of the main window. */
export function usePlayerWorkspace110(isPlayerShown: boolean): PlayerWorkspace110 {
  const [workspace] = useState(createWorkspace);
  useEffect(() => workspace.follow(), [workspace]);
  useEffect(() => workspace.showPlayer(isPlayerShown), [isPlayerShown, workspace]);
  return workspace;
}

/** Whether the host lets the spectrum's window open, for pages that don't know the workspace. */
export function useMayOpenSpectrum(): boolean {
  const [state, take] = useState<unknown>(() => window.KFNative?.windowState110?.());
  useEffect(() => {
    const hear = ({ detail }: WindowEventMap["kf-window-state110"]) => take(detail);
    window.addEventListener("kf-window-state110", hear);
    return () => window.removeEventListener("kf-window-state110", hear);
  }, []);
  return state === undefined || normalizeWorkspace110(state).allowed.includes("spectrum");
}
