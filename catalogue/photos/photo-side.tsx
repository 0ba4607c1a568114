import { Camera, ImagePlus, Trash2 } from "lucide-react";
import { useRoot } from "../../ui/shell/root/context";
import { FileButton } from "../file-button";

export type Side = "front" | "back";

interface PhotoSideProps {
  side: Side;
  /** The picture that the medium has on this side. */
  value: string;
  disabled: boolean;
  onPhoto(file: File): void;
  onRemove(): void;
}

/** One side of the sleeve, and the ways to a photo of it. */
export function PhotoSide({ side, value, disabled, onPhoto, onRemove }: PhotoSideProps) {
  const { translateText, texts } = useRoot();
  const name = translateText(side === "front" ? "Vorderseite" : "Rückseite");
  return (
    <fieldset className="photo-side" data-field-key1988={side} aria-label={name}>
      <span className="cover-picture">
        {value ? <img src={texts.coverAddress(value)} alt={name} /> : <ImagePlus aria-hidden />}
      </span>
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
