/** What a new medium of an import can't do without. */
import type { AlbumFields } from "../../../documents/import/candidate";
import { audioKinds, isExtendedKind, kindLabel, type MediaKind } from "../../../records/kinds";
import type { MediaRecord } from "../../../records/record";
import { useRoot } from "../../shell/root/context";

const textFields = [
  ["artist", "Interpret"],
  ["title", "Albumtitel"],
  ["shelf", "Fach"],
  ["position", "Platznummer"],
] as const satisfies readonly (readonly [keyof AlbumFields, string])[];

type NewMediumField = "kind" | (typeof textFields)[number][0];

/** The first of them that nobody has filled in. */
export function missingField(shown: Partial<MediaRecord>): NewMediumField | undefined {
  if (!shown.kind) return "kind";
  return textFields.find(([field]) => !shown[field]?.trim())?.[0];
}

interface NewMediumFieldsProps {
  fieldKey: string;
  number: number;
  shown: Partial<MediaRecord>;
  busy: boolean;
  /** What keeps the medium from being added. */
  lacking: string | undefined;
  /** For the control of it. */
  markLacking(control: HTMLElement | null): void;
  onChoose(album: AlbumFields): void;
  onType(album: AlbumFields): void;
}

export function NewMediumFields(props: NewMediumFieldsProps) {
  const { fieldKey: key, number, shown, busy, lacking, markLacking, onChoose, onType } = props;
  const { translateText } = useRoot();
  const { kind } = shown;
  return (
    <div className="import-details import-columns">
      <label className="field" data-field-id1988="3387" data-field-key1988={key}>
        {translateText("Medium")}
        <select
          ref={lacking === "kind" ? markLacking : undefined}
          aria-label={`${translateText("Medium")} ${number}`}
          value={kind ?? ""}
          disabled={busy}
          data-field-id1988="3388"
          data-field-key1988={key}
          onChange={({ target }) => onChoose({ kind: target.value as MediaKind })}
        >
          <option value="" disabled>
            {translateText("Bitte auswählen")}
          </option>
          {kind && isExtendedKind(kind) && (
            <option value={kind} hidden>
              {translateText(kindLabel(kind))}
            </option>
          )}
          {audioKinds.map((audioKind) => (
            <option key={audioKind} value={audioKind}>
              {kindLabel(audioKind)}
            </option>
          ))}
        </select>
      </label>
      {textFields.map(([field, label]) => (
        <label key={field} className="field" data-field-id1988="3389" data-field-key1988={`${key}-${field}`}>
          {translateText(label)} *
          <input
            ref={lacking === field ? markLacking : undefined}
            required
            aria-label={`${translateText(label)} ${number}`}
            value={shown[field] ?? ""}
            disabled={busy}
            data-field-id1988="3390"
            data-field-key1988={`${key}-${field}`}
            onChange={({ target }) => onType({ [field]: target.value })}
          />
        </label>
      ))}
    </div>
  );
}
