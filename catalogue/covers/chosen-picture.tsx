import type { ReactNode } from "react";
import { useStore } from "../../ui/shell/base/store";
import type { PictureHolder, PictureSide } from "../../ui/shell/root/coming-pictures";
import { useRoot, useRootState } from "../../ui/shell/root/context";
import { CoverImage } from "../../ui/shell/root/cover-image";

interface ChosenPictureProps {
  holder: PictureHolder;
  side: PictureSide;
  /** Empty without one. */
  cover: string;
  alt: string;
  /** Stands for a picture that isn't there. */
  sign: ReactNode;
}

/** The picture that the editor has for one side, or that another one is on its way. */
export function ChosenPicture({ holder, side, cover, alt, sign }: ChosenPictureProps) {
  const { texts, editor } = useRoot();
  const isComing = useStore(editor.pictures.state, () => editor.pictures.isComing(holder, side));
  const isShown = useRootState(() => cover.startsWith("data:") || texts.showsCover(cover));
  return (
    <span className="cover-picture" aria-busy={isComing}>
      {isComing && <span className="spinner" />}
      {!isComing && (isShown ? <CoverImage cover={cover} alt={alt} instead={sign} /> : sign)}
    </span>
  );
}
