/** What the interface knows of the player's windows: the host's state, with everything in its place. */
import type { PlayerWindowState110, WindowMode, WindowRole } from "../../shared/bridge";
import { objectOf } from "../../shared/json";
import { canOpenRole } from "../../shared/player-editions120";

export type WorkspaceWindows = PlayerWindowState110;

export const defaultWorkspace110: WorkspaceWindows = {
  mode: "dj",
  spectrum: false,
  preferred: {},
  confirmed: [],
  allowed: [],
  open: [],
  positions: { main: "pending" },
  layoutKey: "",
};

/** A page that the host doesn't trust gets an empty answer, and with it nothing to open. */
export function normalizeWorkspace110(value: unknown): WorkspaceWindows {
  const state: Partial<WorkspaceWindows> = objectOf(value);
  return {
    mode: state.mode === "dj" ? "dj" : "r2",
    spectrum: state.spectrum === true,
    preferred: state.preferred ?? {},
    confirmed: state.confirmed ?? [],
    allowed: state.allowed ?? [],
    open: state.open ?? [],
    positions: state.positions ?? {},
    layoutKey: state.layoutKey ?? "",
  };
}

export function allowedWindows110(mode: WindowMode, confirmed: readonly WindowRole[]): WindowRole[] {
  const roles: readonly WindowRole[] = ["spectrum", "library", "queue", "radio"];
  return roles.filter((role) => canOpenRole(mode, role, confirmed));
}
