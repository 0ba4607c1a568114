import type { Root } from "./types";

/** Something is entered, said or reviewed that no other change of the collection may meet. */
export function isEditRunning({
  state,
  editor,
  releases,
}: Pick<Root, "state" | "editor" | "releases">): boolean {
  const { loaded, listening, repairReview } = state.get();
  const isOpen = [repairReview, editor.state.get().record, releases.state.get().comparison];
  return !loaded || listening || isOpen.some((edited) => edited !== undefined);
}
