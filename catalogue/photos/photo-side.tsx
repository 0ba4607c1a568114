import { Camera, ImagePlus, Trash2 } from "lucide-react";
import type { PictureHolder, PictureSide } from "../../ui/shell/root/coming-pictures";
import { useRoot } from "../../ui/shell/root/context";
import { ChosenPicture } from "../covers/chosen-picture";
import { FileButton } from "../file-button";

interface PhotoSideProps {
  holder: PictureHolder;
  side: PictureSide;
  /** The picture that the medium has on this side. */
  value: string;
  disabled: boolean;
  onPhoto(file: File): void;
  onRemove(): void;
}

/** One side of the sleeve, and the ways to a photo of it. */
export function PhotoSide({ holder, side, value, disabled, onPhoto, onRemove }: PhotoSideProps) {
  const { translateText } = useRoot();
  const name = translateText(side === "front" ? "Vorderseite" : "Rückseite");
  return (
    <fieldset className="photo-side" data-field-key1988={side} aria-label={name}>
      <ChosenPicture holder={holder} side={side} cover={value} alt={name} sign={<ImagePlus aria-hidden />} />
      <span className="photo-ways">
        <strong>{name}</strong>
        <FileButton
          number={3692}
          icon={<Camera aria-hidden />}
          label={translateText("Fotografieren")}
          camera
          disabled={disabled}
          onFile={onPhoto}
        />
        <FileButton
          number={3694}
          icon={<ImagePlus aria-hidden />}
          label={translateText("Foto auswählen")}
          disabled={disabled}
          onFile={onPhoto}
        />
        {value && (
          <button
            type="button"
            className="flat"
            data-field-id1988="3696"
            disabled={disabled}
            onClick={onRemove}
          >
            <Trash2 aria-hidden />
            {translateText("Foto entfernen")}
          </button>
        )}
      </span>
    </fieldset>
  );
}
