import { ClipboardCheck, ImageOff, Scale } from "lucide-react";
import { useState } from "react";
import { useRoot } from "../../ui/shell/root/context";
import { SourceLink } from "../source-link";
import type { CoverResult } from "./cover-results";

interface CoverTileProps {
  result: CoverResult;
  disabled: boolean;
  onTake(): void;
  onCheck?: (() => void) | undefined;
  onCompare?: (() => void) | undefined;
}

/** A cover to choose by a look at it. */
export function CoverTile({ result, disabled, onTake, onCheck, onCompare }: CoverTileProps) {
  const { translateText } = useRoot();
  const { key, title, artist, year, format, image, source } = result;
  const [failed, setFailed] = useState(false);
  const picture =
    image && !failed ? (
      <img src={image} alt="" loading="lazy" referrerPolicy="no-referrer" onError={() => setFailed(true)} />
    ) : (
      <ImageOff aria-hidden />
    );
  return (
    <li data-field-key1988={key}>
      {image ? (
        <button
          type="button"
          className="bare cover-picture"
          data-field-id1988="3264"
          disabled={disabled}
          onClick={onTake}
        >
          {picture}
          <span>{translateText("Dieses Cover übernehmen")}</span>
        </button>
      ) : (
        <span className="cover-picture">{picture}</span>
      )}
      <strong>{title}</strong>
      <span className="quiet">{[artist, year, format].filter(Boolean).join(" · ")}</span>
      <span className="row">
        {onCheck && (
          <button
            type="button"
            className="flat"
            data-field-id1988="3265"
            disabled={disabled}
            onClick={onCheck}
          >
            <ClipboardCheck aria-hidden />
            {translateText("Angaben prüfen")}
          </button>
        )}
        {onCompare && (
          <button
            type="button"
            className="flat"
            data-field-id1988="3266"
            disabled={disabled}
            onClick={onCompare}
          >
            <Scale aria-hidden />
            {translateText("Daten dieser Ausgabe prüfen")}
          </button>
        )}
        <SourceLink number={3267} url={source.url} button />
      </span>
    </li>
  );
}
