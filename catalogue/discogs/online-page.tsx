import { useRoot, useRootState } from "../../ui/shell/root/context";
import { parentPage } from "../../ui/shell/root/navigation";
import { useNoEditRunning } from "../../ui/shell/root/no-edit";
import { DiscogsOnlinePanel } from "./online-panel";

export function DiscogsOnlinePage() {
  const { language, state, releases, navigateTo } = useRoot();
  const items = useRootState((root) => root.items);
  const mayStart = useNoEditRunning();
  return (
    <DiscogsOnlinePanel
      lang={language()}
      items={items}
      sought={releases.state.get().catalogueSearch}
      blocked={!mayStart}
      onBusyChange={(panelBusy) => state.set({ panelBusy })}
      onUseRelease={releases.assignDiscogsRelease}
      onCoversChanged={(coverMap) => state.set({ coverMap })}
      onClose={() => navigateTo(parentPage("discogs-online"))}
    />
  );
}
