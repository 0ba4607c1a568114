/** Which places for music folders there are, and what the user may do with each. */
import type { MusicRoot3000, MusicSettings1500 } from "../../../shared/music";

export type ChosenRole = "primary" | "fallback" | "additional";

export interface SourceRow {
  role: ChosenRole;
  path: string | null;
  /** The source as the library runs it; absent while there is no folder. */
  root: MusicRoot3000 | undefined;
  /** The owner's two network drives are fixed. */
  canChoose: boolean;
}

const roles: readonly ChosenRole[] = ["primary", "fallback", "additional"];

const isChosen = ({ role }: MusicRoot3000) => roles.some((chosen) => chosen === role);

export function sourceRows(settings: MusicSettings1500): SourceRow[] {
  const { roots, sourceMode6800: mode } = settings;
  return roles
    .filter((role) => mode !== "home" || role !== "additional")
    .map((role) => ({
      role,
      path: settings[`${role}Root`] || null,
      root: roots.find((root) => root.role === role),
      canChoose: mode === undefined || role === "additional",
    }));
}

/**
 * Sources that were not chosen as a folder: a shared one, or that of a prepared index. An index may describe a chosen
 * folder, which shows already.
 */
export function furtherRoots({ roots, sourceMode6800: mode }: MusicSettings1500): MusicRoot3000[] {
  const chosen = new Set(roots.filter(isChosen).map(({ path }) => path));
  return roots.filter(
    (root) =>
      !isChosen(root) &&
      !chosen.has(root.path) &&
      (mode === undefined || (mode === "travel" && root.id === "share1990")),
  );
}

export function hasMusicSource({ fallbackRoot, primaryRoot, roots }: MusicSettings1500): boolean {
  return Boolean(primaryRoot || fallbackRoot || roots.some(({ approved, path }) => approved && path));
}
