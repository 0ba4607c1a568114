import { Check, ListMusic, Search } from "lucide-react";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import type { MediaTrack } from "../../records/record";
import { useStore } from "../../ui/shell/base/store";
import type { PictureHolder } from "../../ui/shell/root/coming-pictures";
import { useRoot } from "../../ui/shell/root/context";
import { type ContentLine, type PhotoFields, parseContentsFromText } from "./content-lines";
import { ContentList } from "./content-list";
import { isValidGtin, plainGtin } from "./gtin";
import type { RecognizedPhotos } from "./recognize-photos";
import { suggestFields } from "./suggested-fields";

interface RecognitionReviewProps {
  recognized: RecognizedPhotos;
  /** Whose photos they are. */
  holder: PictureHolder;
  video: boolean;
  onSearch(text: string, articleNumber: string): void;
  onSuggest?: ((fields: PhotoFields) => void) | undefined;
}

/** What the photos say, to be looked over before anything is done with it. */
export function RecognitionReview({
  recognized,
  holder,
  video,
  onSearch,
  onSuggest,
}: RecognitionReviewProps) {
  const { translateText, editor } = useRoot();
  const [text, setText] = useState(recognized.text);
  const [{ searchText, ...fields }, setFields] = useState(() => suggestFields(recognized, video));
  /** All this is in the medium by now, and whoever empties a field there wants it empty. */
  const [isTaken, setTaken] = useState(false);
  function change(changed: Partial<PhotoFields & { searchText: string }>): void {
    setFields((current) => ({ ...current, ...changed }));
    setTaken(false);
  }
  const [songs, setSongs] = useState<readonly MediaTrack[]>();
  const songsNow = useStore(editor.state, ({ record }) => record?.tracks);
  if (songs !== songsNow) {
    setSongs(songsNow);
    // They were taken over just now, or the medium has its own: only what somebody ticks from now on is missing there.
    if (songsNow?.length) {
      const contents = fields.contents.map((line) => ({ ...line, selected: false }));
      setFields((current) => ({ ...current, contents }));
    }
  }
  const articleNumber = isValidGtin(fields.ean) ? plainGtin(fields.ean) : "";
  /** Another photo is coming: what is here says nothing about it, but holds again if it doesn't come. */
  const isReplaced = useStore(editor.pictures.state, () => editor.pictures.isPhotoReplaced(holder));
  function suggest(): void {
    setTaken(true);
    editor.pictures.takeText(holder, () => onSuggest?.({ ...fields, ean: articleNumber }));
  }
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    heading.current?.scrollIntoView();
  }, []);

  // Holds what stands here from the moment that it can be seen: somebody may save just then.
  useLayoutEffect(() => (onSuggest && !isTaken ? editor.holdSuggestion(suggest) : undefined));

  const line = (
    number: number,
    german: string,
    name: "ean" | "searchText" | "title" | "artist" | "year",
    inputMode?: "numeric",
  ) => (
    <label className="field" data-field-id1988={number}>
      {translateText(german)}
      <input
        value={name === "searchText" ? searchText : fields[name]}
        inputMode={inputMode}
        data-field-id1988={number + 1}
        onChange={({ currentTarget: { value } }) =>
          change({ [name]: name === "ean" ? value.replace(/\D/g, "") : value })
        }
      />
    </label>
  );

  return (
    <div className="photo-review" hidden={isReplaced}>
      <h3 ref={heading}>{translateText("Erkennung prüfen")}</h3>
      <label className="field read-text" data-field-id1988="3703">
        {translateText("Erkannter Text")}
        <textarea
          rows={7}
          value={text}
          data-field-id1988="3704"
          onChange={({ currentTarget }) => setText(currentTarget.value)}
        />
      </label>
      <div className="photo-found">
        {recognized.barcodes.length > 1 && (
          <label className="field" data-field-id1988="3705">
            {translateText("Mehrere Barcodes erkannt – passenden Code wählen")}
            <select
              value={recognized.barcodes.includes(fields.ean) ? fields.ean : ""}
              data-field-id1988="3706"
              onChange={({ currentTarget }) => change({ ean: currentTarget.value })}
            >
              <option value="">{translateText("Bitte wählen")}</option>
              {recognized.barcodes.map((code) => (
                <option key={code} value={code} data-field-key1988={code}>
                  {code}
                </option>
              ))}
            </select>
          </label>
        )}
        {line(3707, "EAN / Barcode", "ean", "numeric")}
        {line(3709, "Suchtext / Katalognummer", "searchText")}
        {fields.ean && !articleNumber && (
          <p className="fault" role="alert">
            {translateText("Die Prüfziffer stimmt nicht. Bitte den Barcode am Original prüfen.")}
          </p>
        )}
        <div className="row">
          <button
            type="button"
            data-field-id1988="3711"
            disabled={!searchText.trim() && !articleNumber}
            onClick={() => onSearch(searchText, articleNumber)}
          >
            <Search aria-hidden />
            {translateText("Passende Ausgabe suchen")}
          </button>
        </div>
      </div>
      {onSuggest && (
        <details open>
          <summary data-field-id1988="3712">
            {translateText("Angaben und Inhaltsliste manuell vorbereiten")}
          </summary>
          <p className="quiet">
            {translateText(
              "Nur ausgefüllte freie Angaben werden vorgeschlagen. Vorhandene Werte bleiben erhalten.",
            )}
          </p>
          <div className="photo-fields">
            {line(3713, "Titel", "title")}
            {line(3715, video ? "Hauptdarsteller" : "Interpret / Autor", "artist")}
            {line(3717, "Erscheinungsjahr", "year", "numeric")}
          </div>
          <ContentList lines={fields.contents} onChange={(contents: ContentLine[]) => change({ contents })} />
          <div className="row">
            <button
              type="button"
              data-field-id1988="3719"
              onClick={() => change({ contents: parseContentsFromText(text, video) })}
            >
              <ListMusic aria-hidden />
              {translateText("Inhaltsliste aus dem Text vorbereiten")}
            </button>
            <button type="button" data-field-id1988="3723" onClick={suggest}>
              <Check aria-hidden />
              {translateText("Geprüfte Vorschläge in die Erfassung übernehmen")}
            </button>
          </div>
        </details>
      )}
    </div>
  );
}
