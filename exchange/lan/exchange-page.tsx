import { useStore } from "../../ui/shell/base/store";
import { useRoot, useRootState } from "../../ui/shell/root/context";
import { ExchangePanel1020 } from "./exchange-panel";

export function ExchangePage() {
  const root = useRoot();
  const { language, state, editor, noEditRunning, takeOverCollection } = root;
  const prefs = useRootState(({ preferences }) => preferences);
  const mayStart = useRootState(noEditRunning);
  useStore(editor.state, ({ record }) => record !== undefined);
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
