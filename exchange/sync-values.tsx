/** Shows both sides of what two devices changed at once, and lets the user choose one. */
import { CircleAlert, CircleCheck, Info } from "lucide-react";
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import type { SyncedField } from "../documents/sync-fields";
import type { SyncChoices, SyncConflict } from "../documents/sync-merge";
import { conditionLabel } from "../records/condition";
import type { BookDetails, VideoDetails } from "../records/record";
import { isPlainRecord } from "../shared/json";
import { germanRewording } from "../texts/translate";
import { useRoot } from "../ui/shell/root/context";
import { type ChoiceWords, useOpenChoices } from "../ui/shell/root/open-choices";
import type { PanelState, Tone } from "./panel-tasks";
import "./sync-values.css";
import { withColon } from "../texts/with-colon";

const SHOWN_AT_ONCE = 30;

/** The quality has words of its own. */
const fieldLabels: Readonly<Record<Exclude<SyncedField, "quality">, string>> = {
  id: "Kennungen",
  kind: "Medium",
  artist: "Interpret",
  title: "Titel",
  shelf: "Regalfach",
  position: "Scheiben-Nr.",
  location_pending: "Regalfach",
  year: "Jahr",
  format: "Format",
  record_format: "Plattenformat",
  discs: "Anzahl",
  availability: "Verfügbarkeit",
  verified: "Geprüft",
  notes: "Notizen",
  book: "Buch",
  video: "Videokassette",
  source: "Quelle",
  source_sheet: "Quellblatt",
  source_row: "Quellzeile",
  archive_source: "Quelle",
  version: "Quelle",
  demoDataset: "Quelle",
  demoVersion: "Quelle",
  discogs_id: "Discogs ID",
  cover: "Cover",
  cover_source: "Quelle",
  cover_back: "Rückseite",
  cover_back_source: "Quelle",
  tracks: "Liedliste",
  discogs_year: "Erscheinungsjahr",
  discogs_country: "Land",
  genres: "Genres",
  styles: "Stile",
  labels: "Label",
  discogs_match: "Discogs-Zuordnung",
  discogs_match_method: "Discogs-Zuordnung",
  match_warning: "Discogs-Zuordnung",
  discogs_export: "Discogs-Zuordnung",
  discogs_manual: "Manuelle Zuordnung",
  synced_at: "Aktualisiert",
  music_year: "Musikjahr",
  formats: "Format",
  released: "Veröffentlicht",
  identifiers: "Kennungen",
  credits: "Mitwirkende",
  discogs_notes: "Discogs-Notizen",
  tape_speed: "Bandgeschwindigkeit",
  packaging: "Verpackung",
  compilation: "Kompilation",
  series: "Serie",
};

/** Of a book or a video, whose parts are one field. */
const partLabels: Readonly<Record<keyof BookDetails | keyof VideoDetails, string>> = {
  author: "Autor",
  editor: "Herausgeber",
  publisher: "Verlag",
  edition: "Edition / Ausgabe",
  binding: "Einband",
  volume_label: "Originale Band-/Heftnummer",
  volume_sort: "Numerische Sortiernummer",
  volume_type: "Bandart",
  category: "Sparte",
  condition: "Zustand",
  isbn: "ISBN",
  original_title: "Titel",
  tape_type: "Bandtyp / Laufzeit",
  recording_mode: "Videoformat / Aufnahmemodus",
  origin: "Herkunft / Sammlung",
  duration_minutes: "Laufzeit in Minuten",
  contents_state: "Erfassungsstand",
  counter_semantics: "Zählwerkformat",
  assignment_open: "Manuelle Zuordnung",
};

const labels: Readonly<Record<string, string>> = {
  ...fieldLabels,
  ...partLabels,
  // The question is which of two versions of the whole medium it shall be.
  "": "Medium",
};

/** Of a preview. One that somebody asked for comes into view, wherever the button was. */
export function PreviewHeading({ isAsked = true, children }: { isAsked?: boolean; children: ReactNode }) {
  const heading = useRef<HTMLHeadingElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the preview opens
  useEffect(() => {
    if (!isAsked) return;
    heading.current?.focus({ preventScroll: true });
    heading.current?.scrollIntoView({ block: "nearest" });
  }, []);
  return (
    <h3 ref={heading} className="preview-heading" tabIndex={-1}>
      {children}
    </h3>
  );
}

const TONES: Readonly<Record<Tone, typeof Info>> = { good: CircleCheck, danger: CircleAlert, plain: Info };

/** What came of the last task. A second line says what helps. It comes into view, wherever the button was. */
export function PanelMessage({ message, tone }: Pick<PanelState, "message" | "tone">) {
  const Icon = TONES[tone];
  const [said, hint] = message.split("\n");
  const notice = useRef<HTMLParagraphElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each new message
  useEffect(() => {
    notice.current?.scrollIntoView({ block: "nearest" });
  }, [message]);
  return (
    <p ref={notice} className={`notice ${tone}`}>
      <Icon aria-hidden />
      <span>
        {said}
        {hint && <span className="panel-hint">{hint}</span>}
      </span>
    </p>
  );
}

type Side = "local" | "remote";
const SIDES: readonly Side[] = ["local", "remote"];

interface ConflictWords {
  /** Above the fields of one conflict. */
  readonly legend?: string;
  /** For the side that has nothing. */
  readonly deleted: string;
  readonly on: string;
  readonly off: string;
  /** What choosing a side is called. */
  readonly local: string;
  readonly remote: string;
}

interface SyncConflictsProps {
  conflicts: readonly SyncConflict[];
  choices: SyncChoices;
  /** Of a medium, as it was called before the change. */
  titleOf(conflict: SyncConflict): string | undefined;
  words: ConflictWords;
  /** What they are called when somebody is about to lose them. */
  called: ChoiceWords;
  disabled: boolean;
  /** The numbers of the fields: of a conflict, of its heading, and of each side and its button. */
  numbers: { group?: number; legend?: number } & Readonly<Record<Side, { side?: number; button: number }>>;
  onChoose(key: string, side: Side): void;
}

/** There may be thousands, so more are drawn when they are asked for. */
export function SyncConflicts(props: SyncConflictsProps) {
  const { conflicts, choices, titleOf, words, called, numbers } = props;
  const root = useRoot();
  useOpenChoices(
    called,
    conflicts.some(({ key }) => Object.hasOwn(choices, key)),
  );
  const [shown, setShown] = useState(SHOWN_AT_ONCE);
  if (conflicts.length === 0) return null;
  return (
    <div className="sync-conflicts">
      {conflicts.slice(0, shown).map((conflict) => (
        <fieldset key={conflict.key} data-field-id1988={numbers.group} data-field-key1988={conflict.key}>
          <legend data-field-id1988={numbers.legend}>
            {words.legend && <span className="quiet">{withColon(words.legend)} </span>}
            <strong>{titleOf(conflict) || conflict.id}</strong>
            {" · "}
            {conflict.deletion ? words.deleted : fieldLabel(conflict.field, root)}
          </legend>
          <Sides {...props} conflict={conflict} />
        </fieldset>
      ))}
      {conflicts.length > shown && (
        <div>
          <button type="button" data-field-id1988="3990" onClick={() => setShown(shown + SHOWN_AT_ONCE)}>
            {root.translateText("Weitere 30 anzeigen")}
          </button>
        </div>
      )}
    </div>
  );
}

function Sides(props: SyncConflictsProps & { conflict: SyncConflict }) {
  const { conflict, choices, words, numbers, disabled, onChoose } = props;
  const name = useId();
  return (
    <div className="cloud-conflict-values">
      {SIDES.map((side) => (
        <label key={side} data-field-id1988={numbers[side].side} data-field-key1988={conflict.key}>
          <span className="choice">
            <input
              type="radio"
              name={name}
              data-field-id1988={numbers[side].button}
              data-field-key1988={conflict.key}
              checked={Object.hasOwn(choices, conflict.key) && choices[conflict.key] === side}
              disabled={disabled}
              onChange={() => onChoose(conflict.key, side)}
            />
            {words[side]}
          </span>
          <SyncValue value={conflict[side]} words={words} />
        </label>
      ))}
    </div>
  );
}

function fieldLabel(field: string, { translateText, language }: ReturnType<typeof useRoot>): string {
  if (field === "quality") return conditionLabel[language()];
  const label = translateText(Object.hasOwn(labels, field) ? (labels[field] ?? field) : field);
  return germanRewording.get(label) ?? label;
}

function SyncValue({ value, words }: { value: unknown; words: ConflictWords }) {
  const root = useRoot();
  if (value === null || value === undefined) return <em className="quiet">{words.deleted}</em>;
  if (typeof value === "boolean") return <span>{value ? words.on : words.off}</span>;
  if (Array.isArray(value)) {
    return (
      <ul>
        {value.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: values have no other key, and never change their order
          <li key={index}>{isPlainRecord(item) ? lineOf(item) : <SyncValue value={item} words={words} />}</li>
        ))}
      </ul>
    );
  }
  if (isPlainRecord(value)) {
    return (
      <ul>
        {Object.entries(value).map(([field, part]) => (
          <li key={field}>
            <span className="quiet">{withColon(fieldLabel(field, root))} </span>
            <SyncValue value={part} words={words} />
          </li>
        ))}
      </ul>
    );
  }
  const text = String(value);
  // The text of a photo would fill the page.
  return text.startsWith("data:image/") ? <img src={text} alt="" /> : <span>{text}</span>;
}

const FIRST_PARTS = ["position", "title", "name"];

/** A song or a name in one line, as one reads it; its id says nothing to people. */
function lineOf({ id: _, ...item }: Record<string, unknown>): string {
  const others = Object.keys(item).filter((part) => !FIRST_PARTS.includes(part));
  return [...FIRST_PARTS, ...others]
    .flatMap((part) => item[part] ?? [])
    .map((part) => (isPlainRecord(part) ? lineOf(part) : String(part)))
    .filter((text) => text !== "")
    .join(" · ");
}

/** How many media are new, changed and gone. */
export function ChangeCounts({
  counts,
  words,
}: {
  counts: Readonly<Record<"added" | "edited" | "deleted", readonly unknown[]>>;
  words: Readonly<Record<"added" | "edited" | "deleted", string>>;
}) {
  const { locale } = useRoot();
  return (
    <p className="sync-counts">
      {(["added", "edited", "deleted"] as const).map((change, index) => (
        <span key={change}>
          {index > 0 && " · "}
          {withColon(words[change])}{" "}
          <strong className="number">{counts[change].length.toLocaleString(locale())}</strong>
        </span>
      ))}
    </p>
  );
}
