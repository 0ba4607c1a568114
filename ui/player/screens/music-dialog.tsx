import { DialogFrame, type ModalProps } from "../../shell/base/dialog";

interface MusicDialogProps extends ModalProps {
  /** The text of a key of the music texts. */
  t(key: string): string;
  /** The close button's own field number. */
  closeField?: string;
}

/** The frame of the music dialogs. They may lie over any page, so they take Escape and the back event first. */
export function MusicDialog1500({ closeField = "3489", t, ...dialog }: MusicDialogProps) {
  return <DialogFrame {...dialog} first closeButton={{ label: t("close"), id: closeField }} />;
}
