import { isExtendedKind } from "../../records/kinds";
import { Modal } from "../shell/base/dialog";
import { useStore } from "../shell/base/store";
import { useRoot, useRootState } from "../shell/root/context";
import { StepForm } from "./editor/step-form";
import { MediaEditor1200 } from "./video-and-book-editor/media-editor";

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
