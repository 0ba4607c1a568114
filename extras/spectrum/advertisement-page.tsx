/** Where the user replaces the maker's name in the display window with lines and a picture of their own. */
import { ImagePlus, Trash2 } from "lucide-react";
import { type ChangeEvent, useEffect, useState } from "react";
import { type Advertisement, sanitizeAdvertisement1950 } from "../../records/settings/advertisement";
import { sameValue } from "../../shared/json";
import { encodePicture, openPicture, type PictureEncoding } from "../../ui/shell/base/picture";
import { useRoot, useRootState } from "../../ui/shell/root/context";
import { UNSAVED_FIELDS, useOpenChoices } from "../../ui/shell/root/open-choices";
import { SpectrumHeader1950 } from "./spectrum-header";
import "./advertisement-page.css";

const NOT_A_LOGO = "Bitte eine gültige JPG- oder PNG-Datei bis 8 MB auswählen.";

export function AdvertisementPage() {
  const { savePreference, translateText } = useRoot();
  const stored = useRootState(({ preferences }) => preferences.headerAdvertisement);
  const [isUnsaved, setUnsaved] = useState(false);
  useOpenChoices(UNSAVED_FIELDS, isUnsaved);
  return (
    <AdvertisementSettings1950
      value={stored}
      onSave={(advertisement) => savePreference("headerAdvertisement", advertisement)}
      onDraft={setUnsaved}
      tr={translateText}
    />
  );
}

interface AdvertisementSettingsProps {
  value: Advertisement;
  /** Gives false when nothing could be stored. */
  onSave(advertisement: Advertisement): boolean;
  /** Tells whether something is typed or chosen that isn't stored. */
  onDraft?(isUnsaved: boolean): void;
  tr(german: string): string;
}

export function AdvertisementSettings1950({ onDraft, onSave, tr, value }: AdvertisementSettingsProps) {
  const [draft, setDraft] = useState(() => sanitizeAdvertisement1950(value));
  const [message, setMessage] = useState<{ text: string; isFault?: boolean }>();
  useEffect(() => setDraft(sanitizeAdvertisement1950(value)), [value]);
  const isUnsaved = !sameValue(sanitizeAdvertisement1950(draft), sanitizeAdvertisement1950(value));
  useEffect(() => onDraft?.(isUnsaved), [onDraft, isUnsaved]);

  function change(part: Partial<Advertisement>): void {
    setDraft((draft) => ({ ...draft, ...part }));
    setMessage(undefined);
  }

  async function takeLogo({ target }: ChangeEvent<HTMLInputElement>): Promise<void> {
    const file = target.files?.[0];
    // The same file can be chosen again.
    target.value = "";
    if (!file) return;
    try {
      change({ logo: await readLogo(file) });
    } catch {
      setMessage({ text: NOT_A_LOGO, isFault: true });
    }
  }

  function save(): void {
    const isSaved = onSave(sanitizeAdvertisement1950(draft));
    setMessage(
      isSaved
        ? { text: "Gespeichert" }
        : { text: "Die Einstellungen konnten nicht gespeichert werden.", isFault: true },
    );
  }

  const line = (side: "left" | "right", label: string, id: number, code: string) => (
    <label className="field" data-field-code={code}>
      {tr(label)}
      <textarea
        data-field-id1988={id}
        rows={2}
        maxLength={241}
        value={draft[side]}
        onChange={({ target }) => change({ [side]: twoLines(target.value) })}
      />
    </label>
  );

  return (
    <section className="advertisement-page">
      <h2>{tr("Eigene Werbung")}</h2>
      <p className="quiet">
        {tr(
          "Die eigene Werbung ersetzt Velquor-Software im großen Frequenzfenster. Sind Logo und beide Texte leer, erscheint automatisch wieder Velquor-Software.",
        )}
      </p>
      <div className="card">
        <div className="sides">
          {line("left", "Text links (bis zu zwei Zeilen)", 3000, "2.6.1")}
          {line("right", "Text rechts (bis zu zwei Zeilen)", 3001, "2.6.2")}
        </div>
        <div className="row">
          <label className="button" data-field-code="2.6.3">
            <ImagePlus aria-hidden />
            {tr("Logo auswählen (JPG / PNG)")}
            <input
              type="file"
              className="visually-hidden"
              data-field-id1988={3002}
              accept="image/png,image/jpeg"
              onChange={takeLogo}
            />
          </label>
          <button
            type="button"
            className="flat"
            data-field-code="2.6.4"
            disabled={!draft.logo}
            onClick={() => change({ logo: "" })}
          >
            <Trash2 aria-hidden />
            {tr("Logo entfernen")}
          </button>
        </div>
        <h3>{tr("Vorschau")}</h3>
        <SpectrumHeader1950 advertisement={draft} caption="" />
        <div className="row">
          <button type="button" className="primary" data-field-code="2.6.5" onClick={save}>
            {tr("Speichern")}
          </button>
          <p role="status" className={message?.isFault ? "fault" : "quiet"} data-field-id1988={3003}>
            {message ? tr(message.text) : "\u00a0"}
          </p>
        </div>
      </div>
    </section>
  );
}

const MOST_LINE = 120;

/** What is typed stays as it is, but for what would never be shown. */
function twoLines(text: string): string {
  const lines = text.replace(/\r\n?/g, "\n").split("\n").slice(0, 2);
  return lines.map((line) => line.slice(0, MOST_LINE)).join("\n");
}

const MOST_BYTES = 8_000_000;
const LONGEST_SIDE = 12_000;
const MOST_CHARACTERS = 1_500_000;
const signatures: Readonly<Record<string, readonly number[]>> = {
  "image/png": [137, 80, 78, 71],
  "image/jpeg": [255, 216, 255],
};

/** A picture file as a data address that is small enough for the preferences. */
async function readLogo(file: File): Promise<string> {
  const signature = signatures[file.type];
  const start = new Uint8Array(await file.slice(0, 4).arrayBuffer());
  if (file.size > MOST_BYTES || !signature?.every((byte, index) => start[index] === byte)) {
    throw new Error("Not a picture");
  }
  const picture = await openPicture(file, LONGEST_SIDE ** 2);
  const side = Math.max(picture.naturalWidth, picture.naturalHeight);
  if (side > LONGEST_SIDE) throw new Error("Too large");
  const encodings = Array.from({ length: 8 }, (_, attempt) => ({
    longestSide: Math.min(960, side) * 0.78 ** attempt,
    type: file.type as PictureEncoding["type"],
    quality: 0.92,
  }));
  const address = encodePicture(picture, encodings, MOST_CHARACTERS);
  if (address.length > MOST_CHARACTERS) throw new Error("Too long");
  return address;
}
