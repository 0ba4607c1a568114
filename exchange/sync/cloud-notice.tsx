import { CloudUpload } from "lucide-react";
import { useEffect } from "react";
import { useStore } from "../../ui/shell/base/store";
import { useRoot, useRootState } from "../../ui/shell/root/context";
import type { AppPageId } from "../../ui/shell/root/navigation";
import { useNoEditRunning } from "../../ui/shell/root/no-edit";
import { isOccupied, type Root } from "../../ui/shell/root/types";
import { cloudSyncOf } from "./cloud-sync";
import type { Changes, SyncPreview } from "./contract";

/** Pages that work on the shared data themselves, or load much. */
const UNWATCHED: readonly AppPageId[] = ["sync", "discogs-online", "exchange1020", "update1020"];

/** Looks into the shared folder now and then, and says when there is something to take over or to hand out. */
export function CloudNotice({ page }: { page: AppPageId }) {
  const root = useRoot();
  const { news, watchCloudSync } = cloudSyncOf(root.store);
  const hasNews = useStore(news, ({ cloudChanges }) => cloudChanges);
  const loaded = useRootState((state) => state.loaded);
  const occupied = useRootState(isOccupied);
  const isFree = useNoEditRunning();
  useEffect(
    () =>
      watchCloudSync(
        (preview) => news.set({ cloudChanges: holdsChanges(preview) }),
        () => syncWatchAllowed(root) && document.visibilityState === "visible",
      ),
    [root, news, watchCloudSync],
  );
  if (!hasNews || !loaded || page === "sync") return null;
  return (
    <p className="notice offer" role="status" data-field-id1988="3092">
      <CloudUpload aria-hidden />
      <span>{root.translateText("OneDrive-Abgleich prüfen")}</span>
      <button
        type="button"
        data-field-id1988="3093"
        disabled={occupied || !isFree}
        onClick={() => root.navigateTo("sync")}
      >
        {root.translateText("Vorschau öffnen")}
      </button>
    </p>
  );
}

function syncWatchAllowed({ state, noEditRunning }: Root): boolean {
  const { page, panelBusy } = state.get();
  return noEditRunning() && !panelBusy && !UNWATCHED.includes(page);
}

function holdsChanges({ conflicts, counts, localChanges }: SyncPreview): boolean {
  const isAny = (changes?: Changes) =>
    changes !== undefined && Object.values(changes).some((media) => media.length > 0);
  return conflicts.length > 0 || isAny(counts) || isAny(localChanges);
}
