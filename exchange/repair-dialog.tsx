import { Modal } from "../ui/shell/base/dialog";
import { useRoot, useRootState } from "../ui/shell/root/context";
import { ErrorNotice } from "../ui/shell/root/error-notice";
import { PersonalRepairReview } from "./repair-review";

/** Asks before a repair file changes the collection. */
export function RepairDialog() {
  const { translateText, state, openChoices, applyRepairChoices } = useRoot();
  const review = useRootState((current) => current.repairReview);
  const items = useRootState((current) => current.items);
  const busy = useRootState((current) => current.busy);
  if (!review) return null;
  const close = () => openChoices.leave(() => state.set({ repairReview: undefined }));
  return (
    <Modal title={translateText("Excel-Bestand korrigieren")} wide onClose={busy ? undefined : close}>
      <ErrorNotice id="3175" />
      <PersonalRepairReview
        items={items}
        preview={review.preview}
        tr={translateText}
        busy={busy}
        onConfirm={applyRepairChoices}
        onCancel={close}
      />
    </Modal>
  );
}
