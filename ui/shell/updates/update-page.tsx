import { useRoot, useRootState } from "../root/context";
import type { AppPageId } from "../root/navigation";
import { useNoEditRunning } from "../root/no-edit";
import { isOccupied } from "../root/types";
import { UpdateNotice1020 } from "./update-notice";
import { UpdatePanel1020 } from "./update-panel";

export function UpdatePage() {
  const { language, state, store } = useRoot();
  return (
    <UpdatePanel1020
      lang={language()}
      blocked={!useNoEditRunning()}
      onBusyChange={(panelBusy) => state.set({ panelBusy })}
      // What can't be read here can't be read there either.
      beforeGoingBack={async () => state.get().startFailure || store.writeEarlierForm()}
    />
  );
}

/**
 * Waits on every page for a quiet moment. The player keeps its room: it stays open all day, and its notice could not be
 * followed anyway.
 */
export function UpdateNotice({ page }: { page: AppPageId }) {
  const { language, navigateTo } = useRoot();
  const occupied = useRootState(isOccupied);
  const isFree = useNoEditRunning();
  if (page === "player") return null;
  return (
    <UpdateNotice1020
      lang={language()}
      blocked={occupied || !isFree}
      silent={page === "update1020"}
      onOpen={() => navigateTo("update1020")}
    />
  );
}
