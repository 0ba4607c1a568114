import { useRoot, useRootState } from "../../ui/shell/root/context";
import { parentPage } from "../../ui/shell/root/navigation";
import { useNoEditRunning } from "../../ui/shell/root/no-edit";
import { CloudPanel } from "./cloud-panel";
import { cloudSyncOf } from "./cloud-sync";
import type { AppliedSync } from "./contract";

export function CloudPage() {
  const root = useRoot();
  const { language, state, navigateTo, noEditRunning } = root;
  const sync = cloudSyncOf(root.store);
  const prefs = useRootState(({ preferences }) => preferences);
  const mayStart = useNoEditRunning();

  async function takeOver({ items, portablePreferences }: AppliedSync): Promise<void> {
    sync.news.set({ cloudChanges: false });
    const printTemplate = portablePreferences?.printTemplate;
    if (printTemplate) root.savePreference("printTemplate", printTemplate);
    await root.takeOverCollection(items);
  }

  return (
    <CloudPanel
      lang={language()}
      prefs={prefs}
      sync={sync}
      root={root}
      blocked={!mayStart}
      canApply={noEditRunning}
      onApplied={takeOver}
      onBusyChange={(panelBusy) => state.set({ panelBusy })}
      onClose={() => navigateTo(parentPage("sync"))}
    />
  );
}
