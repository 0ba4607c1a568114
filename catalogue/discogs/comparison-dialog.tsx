import { Modal } from "../../ui/shell/base/dialog";
import { useStore } from "../../ui/shell/base/store";
import { useRoot, useRootState } from "../../ui/shell/root/context";
import { ErrorNotice } from "../../ui/shell/root/error-notice";
import { DiscogsComparison } from "./comparison";

/** Lies over whatever brought a medium and a release together. */
export function ComparisonDialog() {
  const { translateText, releases } = useRoot();
  const comparison = useStore(releases.state, (state) => state.comparison);
  const busy = useRootState((state) => state.busy);
  if (!comparison) return null;
  const { album, release } = comparison;
  return (
    <Modal
      title={translateText("Discogs-Angaben vergleichen")}
      wide
      onClose={busy ? undefined : releases.closeComparison}
    >
      <ErrorNotice id="3170" />
      <DiscogsComparison
        album={album}
        release={release}
        tr={translateText}
        busy={busy}
        onConfirm={releases.applyDiscogsComparison}
        onCancel={releases.closeComparison}
      />
    </Modal>
  );
}
