/** One medium of the file: what would become of it, and what the person decides. */
import { memo } from "react";
import type { AlbumFields } from "../../../exchange/documents/import/candidate";
import type { ImportDecision, ImportPlanRow, ImportStatus } from "../../../exchange/documents/import/plan";
import { audioKinds, isExtendedKind, kindLabel, type MediaKind } from "../../collection/rules/kinds";
import type { MediaRecord } from "../../collection/rules/record";
import { useRoot } from "../../shell/root/context";
import { countedWord } from "../../texts/counted";
import { Comparison } from "./comparison";
import { RecordSelect } from "./record-select";

/** Nothing takes the decision back. */
export type ChangeDecision = (row: ImportPlanRow, change: Partial<ImportDecision> | undefined) => void;

export interface ImportCardProps {
  row: ImportPlanRow;
  /** From 1. */
  number: number;
  /** The collection as it is. */
  before: readonly MediaRecord[];
  /** The medium that the candidate meets or shall complete. */
  existing: MediaRecord | undefined;
  /** The same medium after the import. */
  planned: MediaRecord | undefined;
  busy: boolean;
  onDecide: ChangeDecision;
}

const statusNames = {
  new: "Neu",
  unchanged: "Unverändert",
  conflict: "Konflikt",
  invalid: "Ungültig",
} as const satisfies Record<ImportStatus, string>;

const actions = {
  skip: "Überspringen",
  add: "Als neues Exemplar hinzufügen",
  update: "Ausgewählten Eintrag ergänzen",
} as const satisfies Record<ImportDecision["action"], string>;

const dash = (text: string | undefined) => text || "—";

export const ImportCard = memo(function ImportCard(props: ImportCardProps) {
  const { row, number, existing, planned, busy, onDecide } = props;
  const { translateText, language } = useRoot();
  const { candidate, decision, status, resolved, issues } = row;
  const action = decision?.action;
  const shown: Partial<MediaRecord> =
    action === "update" && planned ? planned : { ...candidate.album, ...decision?.album };
  const { kind = "CD", artist, title, shelf, position } = shown;
  const tracks = candidate.tracks?.length;
  return (
    <article className="import-card" data-field-key1988={candidate.key}>
      <div className="import-medium">
        <h4>
          {number}. {[kindLabel(kind), dash(artist), dash(title)].join(" · ")}
        </h4>
        <p className="quiet">
          {translateText("Fach")}: {dash(shelf)} · {translateText("Platznummer")}: {dash(position)}
          {tracks !== undefined && ` · ${tracks} ${countedWord(language(), "tracks", tracks)}`}
        </p>
        {issues.length > 0 && (
          <ul className="import-issues">
            {issues.map((issue) => (
              <li key={issue}>{translateText(issue)}</li>
            ))}
          </ul>
        )}
      </div>
      {existing && action !== "add" && <Comparison candidate={candidate} existing={existing} shown={shown} />}
      <span className={resolved ? "badge good" : "badge warning"}>{translateText(statusNames[status])}</span>
      <label className="import-decision" data-field-id1988="3383" data-field-key1988={candidate.key}>
        <span className="visually-hidden">{translateText("Entscheidung")}</span>
        <select
          aria-label={`${translateText("Entscheidung")} ${number}`}
          value={action ?? ""}
          disabled={busy}
          data-field-id1988="3384"
          data-field-key1988={candidate.key}
          onChange={({ target }) => {
            const chosen = target.value as ImportDecision["action"] | "";
            onDecide(row, chosen === "" ? undefined : { action: chosen });
          }}
        >
          <option value="">{translateText("Bitte auswählen")}</option>
          {Object.entries(actions).map(([value, label]) => (
            <option key={value} value={value}>
              {translateText(label)}
            </option>
          ))}
        </select>
      </label>
      {action === "update" && <TargetChoice {...props} />}
      {action === "add" && (
        <NewMediumFields
          row={row}
          number={number}
          shown={shown}
          busy={busy}
          onChange={(album) => onDecide(row, { album })}
        />
      )}
    </article>
  );
});

function TargetChoice({ row, number, before, existing, busy, onDecide }: ImportCardProps) {
  const { translateText } = useRoot();
  return (
    <div className="import-details">
      <RecordSelect
        fieldKey={row.candidate.key}
        number={number}
        records={before}
        chosen={existing}
        disabled={busy}
        onChoose={(targetId) => onDecide(row, { targetId })}
      />
      {existing && (
        <p className="quiet">
          {translateText("Bestehender Standort")}: {existing.shelf} / {existing.position}
        </p>
      )}
    </div>
  );
}

const textFields = [
  ["artist", "Interpret"],
  ["title", "Albumtitel"],
  ["shelf", "Fach"],
  ["position", "Platznummer"],
] as const satisfies readonly (readonly [keyof AlbumFields, string])[];

interface NewMediumFieldsProps {
  row: ImportPlanRow;
  number: number;
  shown: Partial<MediaRecord>;
  busy: boolean;
  onChange(album: AlbumFields): void;
}

function NewMediumFields({ row, number, shown, busy, onChange }: NewMediumFieldsProps) {
  const { translateText } = useRoot();
  const { key } = row.candidate;
  const { kind } = shown;
  return (
    <div className="import-details import-columns">
      <label className="field" data-field-id1988="3387" data-field-key1988={key}>
        {translateText("Medium")}
        <select
          aria-label={`${translateText("Medium")} ${number}`}
          value={kind ?? ""}
          disabled={busy}
          data-field-id1988="3388"
          data-field-key1988={key}
          onChange={({ target }) => onChange({ kind: target.value as MediaKind })}
        >
          <option value="" disabled>
            {translateText("Bitte auswählen")}
          </option>
          {kind && isExtendedKind(kind) && (
            <option value={kind} hidden>
              {kindLabel(kind)}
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
            required
            aria-label={`${translateText(label)} ${number}`}
            value={shown[field] ?? ""}
            disabled={busy}
            data-field-id1988="3390"
            data-field-key1988={`${key}-${field}`}
            onChange={({ target }) => onChange({ [field]: target.value })}
          />
        </label>
      ))}
    </div>
  );
}
