/** Photographs the sleeve of a medium, and reads from it what would otherwise be typed. */
import { ScanText, Square } from "lucide-react";
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import type { CoverSource } from "../../records/record";
import { errorMessage } from "../../shared/errors";
import { languageOptions } from "../../texts/languages";
import type { PictureHolder, PictureSide } from "../../ui/shell/root/coming-pictures";
import { useRoot } from "../../ui/shell/root/context";
import { SizeWarning } from "../../ui/shell/root/size-warning";
import type { CoverMedia } from "../covers/search-covers";
import type { PhotoFields } from "./content-lines";
import { ownPhoto, type Photo, preparePhoto } from "./photo-pictures";
import { PhotoSide } from "./photo-side";
import { RecognitionReview } from "./recognition-review";
import { type RecognizedPhotos, recognizePhotos } from "./recognize-photos";
import "./photo-capture.css";

export interface PhotoCaptureHandle {
  /** For a photo that is taken away or replaced outside the panel: its text would be stored with the medium. */
  forgetText(): void;
}

interface PhotoCapturePanelProps {
  ref?: Ref<PhotoCaptureHandle>;
  /** The pictures that the medium has now; empty without one. */
  front: string;
  back: string;
  holder?: PictureHolder;
  media: CoverMedia;
  /** An empty picture takes that side's away. */
  onPhoto(side: PictureSide, value: string, source?: CoverSource): void;
  /** The article number is empty unless it is a true one. */
  onSearch(text: string, articleNumber: string): void;
  onSuggest?: ((fields: PhotoFields) => void) | undefined;
}

/** A photo that was taken here: the stored picture is smaller than what its file still tells. */
interface TakenPhoto {
  file: File;
  value: string;
}

const sides = ["front", "back"] as const;

export function PhotoCapturePanel1200(props: PhotoCapturePanelProps) {
  const { ref, media, holder = "medium", onPhoto, onSearch, onSuggest, ...shown } = props;
  const { translateText, language, editor, showError } = useRoot();
  const { pictures } = editor;
  const taken = useRef<Partial<Record<PictureSide, TakenPhoto>>>({});
  const running = useRef<AbortController>(undefined);
  const [textLanguage, setTextLanguage] = useState<string>(language);
  const [busy, setBusy] = useState(false);
  /** How far the recognition is, while it runs. */
  const [percent, setPercent] = useState<number>();
  const [message, setMessage] = useState("");
  const [recognized, setRecognized] = useState<RecognizedPhotos>();
  useEffect(() => () => running.current?.abort(), []);
  useImperativeHandle(ref, () => ({
    forgetText() {
      running.current?.abort();
      setRecognized(undefined);
      setMessage("");
    },
  }));

  /** Runs one thing at a time; what ends after the panel is gone changes nothing. */
  async function run(work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    if (running.current) return;
    const task = new AbortController();
    running.current = task;
    setBusy(true);
    setMessage("");
    try {
      await work(task.signal);
    } catch (error) {
      if (!task.signal.aborted) setMessage(errorMessage(error));
    }
    running.current = undefined;
    setBusy(false);
    setPercent(undefined);
  }

  const takePhoto = (side: PictureSide, file: File) =>
    run(async (signal) => {
      const replacesPhoto = shown[side] !== "";
      function take(value: string): void {
        // What was read may come from the photo that this one replaces.
        if (replacesPhoto) setRecognized(undefined);
        taken.current[side] = { file, value };
        onPhoto(side, value, ownPhoto(file));
      }
      try {
        await pictures.bring(holder, side, () => preparePhoto(file), take, { replacesPhoto });
      } catch (error) {
        // Without the panel the editor says it.
        if (signal.aborted) showError(errorMessage(error));
        throw error;
      }
    });

  const analyse = () =>
    run(async (signal) => {
      setPercent(0);
      setRecognized(undefined);
      const photos = sides
        .map((side): Photo => {
          const photo = taken.current[side];
          return photo?.value === shown[side] ? photo.file : shown[side];
        })
        .filter((photo) => photo !== "");
      const result = await recognizePhotos(photos, {
        signal,
        language: textLanguage,
        onProgress: setPercent,
      });
      setRecognized(result);
      setMessage(
        result.text || result.barcodes.length > 0
          ? "Erkannte Angaben bitte prüfen und bei Bedarf berichtigen."
          : "Kein lesbarer Text erkannt. Bitte ein schärferes Foto versuchen.",
      );
    });

  return (
    <section className="photo-capture" aria-label={translateText("Fotos erfassen und Daten erkennen")}>
      <h3>{translateText("Fotos erfassen und Daten erkennen")}</h3>
      <p className="quiet">
        {translateText(
          "Vorderseite, Rückseite oder beide. Text und Barcode werden auf deinem Gerät erkannt. Für die Katalogsuche wird eine Internetverbindung benötigt.",
        )}
      </p>
      <SizeWarning />
      <div className="photo-sides">
        {sides.map((side) => (
          <PhotoSide
            key={side}
            holder={holder}
            side={side}
            value={shown[side]}
            disabled={busy}
            onPhoto={(file) => void takePhoto(side, file)}
            onRemove={() => {
              delete taken.current[side];
              pictures.forget(holder, side);
              setRecognized(undefined);
              setMessage("");
              onPhoto(side, "");
            }}
          />
        ))}
      </div>
      <div className="photo-analysis">
        <label className="field" data-field-id1988="3697">
          {translateText("Textsprache")}
          <select
            value={textLanguage}
            data-field-id1988="3698"
            disabled={busy}
            onChange={({ currentTarget }) => setTextLanguage(currentTarget.value)}
          >
            {languageOptions.map(({ code, label }) => (
              <option key={code} value={code} data-field-key1988={code}>
                {label}
              </option>
            ))}
          </select>
        </label>
        <button
          type="button"
          data-field-id1988="3699"
          disabled={busy || !(shown.front || shown.back)}
          onClick={analyse}
        >
          <ScanText aria-hidden />
          {translateText("Fotos auswerten")}
        </button>
        {percent !== undefined && (
          <div className="photo-progress">
            <span role="status" data-field-id1988="3700">
              {translateText("Erkennung läuft")} · {percent} %
            </span>
            <progress max={100} value={percent} />
            <button type="button" data-field-id1988="3701" onClick={() => running.current?.abort()}>
              <Square aria-hidden />
              {translateText("Abbrechen")}
            </button>
          </div>
        )}
      </div>
      {message && (
        <p className="notice" role="status" data-field-id1988="3702">
          {translateText(message)}
        </p>
      )}
      {recognized && (
        <RecognitionReview
          recognized={recognized}
          holder={holder}
          video={media === "video"}
          onSearch={onSearch}
          onSuggest={onSuggest}
        />
      )}
    </section>
  );
}
