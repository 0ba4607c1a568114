import { BookImage } from "lucide-react";
import { useState } from "react";
import { useRoot } from "../../ui/shell/root/context";
import { BookletDialog } from "./booklet-dialog";
import type { GalleryImage } from "./gallery";

export interface BookletViewerProps {
  images: readonly GalleryImage[];
  /** What the medium is called. */
  title: string;
}

/** Opens the pictures in a dialog of their own. */
export function BookletViewer1210(props: BookletViewerProps) {
  const { translateText } = useRoot();
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button type="button" aria-haspopup="dialog" data-field-id1988="3188" onClick={() => setOpen(true)}>
        <BookImage aria-hidden />
        {translateText("Booklet / Innenbilder")} ({props.images.length})
      </button>
      {isOpen && <BookletDialog {...props} onClose={() => setOpen(false)} />}
    </>
  );
}
