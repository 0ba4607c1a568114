import type { Root } from "./types";

/** Something is entered, said or reviewed that no other change of the collection may meet. */
export function isEditRunning({ state, editor }: Pick<Root, "state" | "editor">): boolean {
  const { loaded, listening, repairReview } = state.get();
  return !loaded || listening || repairReview !== undefined || editor.state.get().record !== undefined;
}
