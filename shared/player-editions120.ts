/** Which player windows may open in which window mode. */
import type { WindowMode, WindowRole } from "./bridge";

/** The order in which the windows of the multi-window mode get their places. */
export const sequence = ["main", "spectrum", "library", "queue"] as const satisfies readonly WindowRole[];

export function canOpenRole(mode: WindowMode, role: WindowRole, confirmed: readonly WindowRole[]): boolean {
  if (mode === "r2") return role === "spectrum" || role === "radio";
  const place = (sequence as readonly WindowRole[]).indexOf(role);
  return place > 0 && sequence.slice(0, place).every((earlier) => confirmed.includes(earlier));
}
