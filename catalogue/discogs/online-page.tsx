import { useStore } from "../../ui/shell/base/store";
import { useRoot, useRootState } from "../../ui/shell/root/context";
import { parentPage } from "../../ui/shell/root/navigation";
import { DiscogsOnlinePanel } from "./online-panel";

export function DiscogsOnlinePage() {
  const { language, state, releases, editor, imports, navigateTo, noEditRunning } = useRoot();
  const items = useRootState((root) => root.items);
  // What is edited lies in several stores.
  const mayStart = useRootState(noEditRunning);
  useStore(editor.state, ({ record }) => record !== undefined);
  useStore(releases.state, ({ comparison }) => comparison !== undefined);
  useStore(imports.state, ({ preview }) => preview !== undefined);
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
