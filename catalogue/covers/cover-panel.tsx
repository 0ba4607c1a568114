/** The cover section of every editor: the picture, where it came from, and the ways to another one. */
import { Image as ImageSign, ImageUp, ScanText, Search, Trash2 } from "lucide-react";
import { type KeyboardEvent, useId, useRef, useState } from "react";
import type { CoverSource } from "../../records/record";
import type { DiscogsRelease } from "../../records/release";
import type { PictureHolder } from "../../ui/shell/root/coming-pictures";
import { useRoot } from "../../ui/shell/root/context";
import { FileButton } from "../file-button";
import type { PhotoFields } from "../photos/content-lines";
import { type PhotoCaptureHandle, PhotoCapturePanel1200 } from "../photos/photo-capture-panel";
import { ownPhoto, prepareCover } from "../photos/photo-pictures";
import { SourceLink } from "../source-link";
import { ChosenPicture } from "./chosen-picture";
import { CoverArea } from "./cover-area";
import { CoverFailure } from "./cover-failure";
import { CoverSearchArea, defaultSearchText, type SearchWords } from "./cover-search-area";
import type { CoverMedia } from "./search-covers";
import { useCoverTasks } from "./use-cover-tasks";
import "./cover-panel.css";
import { withColon } from "../../texts/with-colon";

export interface CoverPanelProps {
  /** Empty, an https address or a data address. */
  value: string;
  source: CoverSource | undefined;
  /** Whose cover it is, of all that the editor has open. */
  holder?: PictureHolder;
  backValue?: string | undefined;
  /** Decides which catalogues are asked. */
  media: CoverMedia;
  title: string;
  artist: string;
  isbn?: string | undefined;
  discogsId?: number | null | undefined;
  /** An empty picture without a source takes the cover away. */
  onChange(value: string, source?: CoverSource): void;
  onBackChange?(value: string, source?: CoverSource): void;
  /** Compares the medium with a release. */
  onMetadata?(release: DiscogsRelease): void;
  onPhotoFields?(fields: PhotoFields): void;
}

/** What is open below the picture. */
type Open = "search" | "photos" | undefined;

export function CoverPanel1200(props: CoverPanelProps) {
  const { value, source, holder = "medium", backValue = "", media, title } = props;
  const { onChange, onBackChange, onPhotoFields } = props;
  const { translateText, editor } = useRoot();
  const { pictures } = editor;
  const tasks = useCoverTasks();
  const [open, setOpen] = useState<Open>();
  const [words, setWords] = useState<SearchWords>({ text: "", articleNumber: "" });
  /** The photos that were taken stay with the panel once it was open. */
  const [hasPhotos, setHasPhotos] = useState(false);
  const photos = useRef<PhotoCaptureHandle>(null);
  const id = useId();

  function toggle(area: Open): void {
    setOpen(open === area ? undefined : area);
    tasks.forgetError();
    if (area === "photos") setHasPhotos(true);
  }
  const takeOwnPhoto = (file: File) =>
    tasks.run(
      () =>
        pictures.bring(
          holder,
          "front",
          () => prepareCover(file),
          (data) => {
            if (value) photos.current?.forgetText();
            onChange(data, ownPhoto(file));
          },
          { replacesPhoto: value !== "" },
        ),
      () => {},
      { outlivesPanel: true },
    );

  return (
    <section className="cover-panel" aria-label={translateText("Cover")} onKeyDown={keepEnter}>
      <div className="cover-head">
        <ChosenPicture
          holder={holder}
          side="front"
          cover={value}
          alt={`${translateText("Cover")} ${title}`}
          sign={<ImageSign aria-hidden />}
        />
        <div className="cover-ways">
          {source && <SourceLine source={source} />}
          <button
            type="button"
            className="flat"
            data-field-id1988="3254"
            aria-expanded={open === "search"}
            aria-controls={`${id}-search`}
            disabled={tasks.busy}
            onClick={() => {
              toggle("search");
              if (!words.articleNumber) setWords({ text: defaultSearchText(props), articleNumber: "" });
            }}
          >
            <Search aria-hidden />
            {translateText("Cover im Web suchen")}
          </button>
          <FileButton
            number={3255}
            icon={<ImageUp aria-hidden />}
            label={translateText("Eigenes Foto auswählen")}
            disabled={tasks.busy}
            onFile={(file) => void takeOwnPhoto(file)}
          />
          <button
            type="button"
            className="flat"
            data-field-id1988="3258"
            aria-expanded={open === "photos"}
            aria-controls={`${id}-photos`}
            onClick={() => toggle("photos")}
          >
            <ScanText aria-hidden />
            {translateText("Mit Fotos erfassen")}
          </button>
        </div>
        {value && (
          <button
            type="button"
            className="sign"
            data-field-id1988="3257"
            disabled={tasks.busy}
            onClick={() => {
              pictures.forget(holder, "front");
              photos.current?.forgetText();
              onChange("");
            }}
          >
            <Trash2 aria-hidden />
            <span>{translateText("Cover entfernen")}</span>
          </button>
        )}
      </div>
      {open !== "search" && <CoverFailure tasks={tasks} />}
      {hasPhotos && (
        <CoverArea id={`${id}-photos`} hidden={open !== "photos"}>
          <PhotoCapturePanel1200
            ref={photos}
            front={value}
            back={backValue}
            holder={holder}
            media={media}
            onPhoto={(side, photo, origin) => (side === "front" ? onChange : onBackChange)?.(photo, origin)}
            onSearch={(text, articleNumber) => {
              // An article number leads to no film.
              const isKnown = media === "video" && text.trim() !== "";
              setWords({ text: isKnown ? text : articleNumber || text, articleNumber });
              setOpen("search");
            }}
            onSuggest={
              onPhotoFields &&
              ((fields) => {
                onPhotoFields(fields);
                setOpen(undefined);
              })
            }
          />
        </CoverArea>
      )}
      {open === "search" && (
        <CoverSearchArea
          {...props}
          id={`${id}-search`}
          tasks={tasks}
          words={words}
          onWords={setWords}
          onClose={() => setOpen(undefined)}
        />
      )}
    </section>
  );
}

/** Enter would lead on in the form around, or save what is only half entered. */
function keepEnter(event: KeyboardEvent): void {
  if (event.key !== "Enter" || !(event.target as Element).matches("input:not([type=file]), select")) return;
  event.preventDefault();
  event.stopPropagation();
}

function SourceLine({ source: { provider, url } }: { source: CoverSource }) {
  const { translateText } = useRoot();
  return (
    <p className="quiet cover-source">
      {withColon(translateText("Quelle"))} {translateText(provider)}
      {url.startsWith("https://") && " · "}
      <SourceLink number={3253} url={url} />
    </p>
  );
}
