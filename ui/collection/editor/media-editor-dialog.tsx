import { Modal } from "../../shell/dialog";
import { useRoot, useRootState } from "../../shell/root/context";
import { useStore } from "../../shell/store";
import { MediaEditor1200 } from "../media-editor/media-editor";
import { isExtendedKind } from "../rules/kinds";
import { StepForm } from "./step-form";

/** Shown while a medium is being entered or changed. */
export function MediaEditorDialog() {
  const { translateText, editor } = useRoot();
  const record = useStore(editor.state, (state) => state.record);
  const busy = useRootState((state) => state.busy);
  if (!record) return null;
  const Form = isExtendedKind(record) ? MediaEditor1200 : StepForm;
  const close = () => (editor.handle()?.requestClose ?? editor.requestEditorClose)();
  return (
    <Modal
      title={translateText(editor.isNew() ? "Neues Medium" : "Eintrag bearbeiten")}
      wide
      onClose={busy ? undefined : close}
    >
      <Form key={record.id} record={record} />
    </Modal>
  );
}
