/** Shows what a repair would do, and asks about each value of the owner's that differs from the spreadsheet. */
import { CircleAlert } from "lucide-react";
import { useId, useMemo, useState } from "react";
import {
  type CorrectableField,
  type CorrectableValue,
  correctionFieldKey,
} from "../documents/correction-rules";
import type { RepairChoice } from "../documents/repair-file";
import type { PersonalRepairPreview, RepairConflict } from "../documents/repair-plan";
import type { MediaRecord } from "../records/record";
import { type ChoiceWords, useOpenChoices } from "../ui/shell/root/open-choices";
import "./repair-review.css";
import { withColon } from "../texts/with-colon";

type Translate = (german: string) => string;

export interface PersonalRepairReviewProps {
  items: readonly MediaRecord[];
  preview: PersonalRepairPreview;
  tr: Translate;
  busy?: boolean;
  onConfirm(choices: RepairChoice[]): void;
  onCancel(): void;
}

const SHOWN_AT_ONCE = 30;

const REPAIR_CHOICES: ChoiceWords = {
  question: "Alle Entscheidungen für diese Korrektur verwerfen?",
  atExit:
    "Deine Entscheidungen für die Korrektur sind noch nicht übernommen. Beim Beenden gehen sie verloren.",
};

const personalRepairFieldLabels: Readonly<Record<CorrectableField, string>> = {
  artist: "Interpret",
  title: "Albumtitel",
  year: "Jahr",
  discs: "Medienanzahl",
  format: "Format",
  shelf: "Fachnummer",
  position: "Mediennummer",
};

export function PersonalRepairReview(props: PersonalRepairReviewProps) {
  const { preview, tr, busy = false, onConfirm, onCancel } = props;
  const { qualified, conflicts } = preview;
  const [choices, setChoices] = useState<{ of: unknown; replaced: ReadonlySet<string> }>();
  // What was chosen for one preview means nothing in the next.
  const replaced = choices?.of === conflicts ? choices.replaced : new Set<string>();
  useOpenChoices(REPAIR_CHOICES, replaced.size > 0);

  function choose(key: string, action: RepairChoice["action"]): void {
    const keys = new Set(replaced);
    if (action === "replace") keys.add(key);
    else keys.delete(key);
    setChoices({ of: conflicts, replaced: keys });
  }

  function confirm(): void {
    onConfirm(
      conflicts.map((conflict) => ({
        ...conflict,
        action: replaced.has(correctionFieldKey(conflict.id, conflict.key)) ? "replace" : "keep",
      })),
    );
  }

  return (
    <section className="kf-personal-review stack" aria-label={tr("Persönlichen Bestand korrigieren")}>
      <p className="kf-personal-intro">
        {tr(
          "Bekannte Übernahmefehler werden korrigiert und fehlende Medien ergänzt. Eigene Zusatzangaben bleiben erhalten.",
        )}
      </p>
      <Summary preview={preview} tr={tr} />
      <p className="kf-personal-backup quiet">
        {tr("Vor der Korrektur wird der aktuelle Bestand automatisch gesichert.")}
      </p>
      {!qualified && (
        <p className="notice warning" role="alert" data-field-id1988="3684">
          <CircleAlert aria-hidden />
          <span>{tr("Diese Korrektur passt nicht zum vorhandenen Bestand.")}</span>
        </p>
      )}
      {conflicts.length > 0 ? (
        <Conflicts {...props} replaced={replaced} disabled={busy || !qualified} choose={choose} />
      ) : (
        <p className="kf-personal-no-conflicts">{tr("Keine widersprüchlichen eigenen Werte gefunden.")}</p>
      )}
      <div className="kf-personal-actions dialog-actions">
        <button type="button" data-field-id1988="3689" disabled={busy} onClick={onCancel}>
          {tr("Abbrechen")}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988="3690"
          disabled={busy || !qualified}
          onClick={confirm}
        >
          {busy && <span className="spinner" />}
          {tr("Sichern und korrigieren")}
        </button>
      </div>
    </section>
  );
}

function Summary({ preview, tr }: { preview: PersonalRepairPreview; tr: Translate }) {
  const rows: [string, number][] = [
    ["Sichere Feldkorrekturen", preview.updatedFields],
    ["Betroffene Medien", preview.updatedRecords],
    ["Fehlende Medien ergänzen", preview.added],
    ["Eigene oder abweichende Medien erhalten", preview.preserved],
  ];
  return (
    <dl className="kf-personal-summary facts" data-field-id1988="3683">
      {rows.map(([label, count]) => (
        <Row key={label} label={tr(label)} value={count} />
      ))}
    </dl>
  );
}

function Row({ label, value }: { label: string; value: number }) {
  return (
    <>
      <dt>{label}</dt>
      <dd>{value}</dd>
    </>
  );
}

interface ConflictsProps extends PersonalRepairReviewProps {
  replaced: ReadonlySet<string>;
  disabled: boolean;
  choose(key: string, action: RepairChoice["action"]): void;
}

/** There may be hundreds of thousands, so more are drawn when they are asked for. */
function Conflicts({ items, preview, tr, replaced, disabled, choose }: ConflictsProps) {
  const { conflicts } = preview;
  const [shown, setShown] = useState(SHOWN_AT_ONCE);
  const records = useMemo(() => new Map(items.map((record) => [record.id, record])), [items]);
  return (
    <>
      <h3>
        {tr("Abweichende eigene Werte")} ({conflicts.length})
      </h3>
      <p>{tr("Bei diesen Feldern weicht dein gespeicherter Wert ab. Behalten ist vorausgewählt.")}</p>
      <div className="kf-personal-conflicts stack">
        {conflicts.slice(0, shown).map((conflict) => {
          const key = correctionFieldKey(conflict.id, conflict.key);
          return (
            <Conflict
              key={key}
              fieldKey={key}
              conflict={conflict}
              record={records.get(conflict.id)}
              tr={tr}
              replace={replaced.has(key)}
              disabled={disabled}
              choose={(action) => choose(key, action)}
            />
          );
        })}
      </div>
      {conflicts.length > shown && (
        <div>
          <button type="button" data-field-id1988="3952" onClick={() => setShown(shown + SHOWN_AT_ONCE)}>
            {tr("Weitere 30 anzeigen")}
          </button>
        </div>
      )}
    </>
  );
}

interface ConflictProps {
  fieldKey: string;
  conflict: RepairConflict;
  record: MediaRecord | undefined;
  tr: Translate;
  replace: boolean;
  disabled: boolean;
  choose(action: RepairChoice["action"]): void;
}

function Conflict({ fieldKey, conflict, record, tr, replace, disabled, choose }: ConflictProps) {
  const name = useId();
  const { id, key, current, proposed } = conflict;
  return (
    <fieldset
      className="kf-personal-field"
      data-field-id1988="3685"
      data-field-key1988={fieldKey}
      data-personal-id={id}
      data-personal-field={key}
    >
      <legend data-field-id1988="3686">{tr(personalRepairFieldLabels[key])}</legend>
      <p className="kf-personal-album">
        <strong>{record?.artist || tr("Keine Angabe")}</strong>
        <br />
        {record?.title || tr("Ohne Albumtitel")}
        <br />
        <span className="quiet">
          {withColon(tr("Fachnummer"))} {record?.shelf || "—"} · {withColon(tr("Mediennummer"))}{" "}
          {record?.position || "—"}
        </span>
      </p>
      <dl className="kf-personal-compare facts">
        <dt>{tr("Gespeicherter Wert")}</dt>
        <dd>
          <PersonalRepairValue value={current} tr={tr} />
        </dd>
        <dt>{tr("Originalwert aus Excel")}</dt>
        <dd>
          <PersonalRepairValue value={proposed} tr={tr} />
        </dd>
      </dl>
      <div className="kf-personal-choices row">
        {(
          [
            ["keep", "Behalten"],
            ["replace", "Ersetzen"],
          ] as const
        ).map(([action, label]) => (
          <label key={action} className="choice" data-field-id1988="3687" data-field-key1988={action}>
            <input
              type="radio"
              name={name}
              data-field-id1988="3688"
              checked={replace === (action === "replace")}
              disabled={disabled}
              onChange={() => choose(action)}
            />
            {tr(label)}
          </label>
        ))}
      </div>
    </fieldset>
  );
}

function PersonalRepairValue({ value, tr }: { value: CorrectableValue; tr: Translate }) {
  if (value === null || value === "") return <span className="kf-personal-empty">{tr("Keine Angabe")}</span>;
  return <span className="kf-personal-value">{value}</span>;
}
