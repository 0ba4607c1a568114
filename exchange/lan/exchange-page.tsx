import { useRoot, useRootState } from "../../ui/shell/root/context";
import { useNoEditRunning } from "../../ui/shell/root/no-edit";
import { ExchangePanel1020 } from "./exchange-panel";

export function ExchangePage() {
  const root = useRoot();
  const { language, state, noEditRunning, takeOverCollection } = root;
  const prefs = useRootState(({ preferences }) => preferences);
  const mayStart = useNoEditRunning();
  return (
    <ExchangePanel1020
      lang={language()}
      prefs={prefs}
      root={root}
      blocked={!mayStart}
      canApply={noEditRunning}
      onApplied={takeOverCollection}
      onBusyChange={(panelBusy) => state.set({ panelBusy })}
    />
  );
}
