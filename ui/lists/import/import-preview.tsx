/** Shows what a file would do to the collection, and asks about each of its media. Nothing changes before the end. */
import { RotateCcw, ShieldCheck } from "lucide-react";
import { useMemo, useRef, useState } from "react";
import { withKind } from "../../../documents/import/candidate";
import { type ImportPlan, planImport, preparePlan } from "../../../documents/import/decide/plan";
import type { ColumnMapping } from "../../../documents/import/understand/fields";
import type { MediaKind } from "../../../records/kinds";
import { errorMessage } from "../../../shared/errors";
import { withColon } from "../../../texts/with-colon";
import { formatCount } from "../../shell/base/format-count";
import type { OpenedSource } from "../../shell/base/import-messages";
import { useRoot, useRootState } from "../../shell/root/context";
import type { ImportPreviewState } from "../../shell/root/imports";
import { type ChoiceWords, useOpenChoices } from "../../shell/root/open-choices";
import { ColumnMappingPanel, hasMainFields } from "./column-mapping";
import { EntryList } from "./entry-list";

interface ImportPreviewProps {
  preview: ImportPreviewState;
  busy: boolean;
}

const IMPORT_CHOICES: ChoiceWords = {
  question: "Alle Entscheidungen dieses Imports verwerfen?",
  atExit: "Deine Entscheidungen für den Import sind noch nicht übernommen. Beim Beenden gehen sie verloren.",
};

export function ImportPreview1010({ preview, busy }: ImportPreviewProps) {
  const { translateText, imports, openChoices, runBusyOperation, restoreFrom } = useRoot();
  const applying = useRootState((state) => state.busy);
  const { file, backup, source, decisions } = preview;
  const { tables, candidates } = file.source;
  useOpenChoices(IMPORT_CHOICES, decisions.size > 0);
  const before = preview.context.items;
  const plan = useMemo(() => planImport(before, source, decisions), [before, source, decisions]);
  const unread = useMemo(
    () => new Set(source.candidates.flatMap((candidate) => candidate.unread ?? [])),
    [source],
  );
  /** The plan that the first press was for. The second press takes it over; each change asks for the first one again. */
  const [prepared, setPrepared] = useState<ImportPlan>();
  const isPrepared = prepared === plan;
  const [isMapping, setIsMapping] = useState(
    tables !== undefined && (candidates.length === 0 || !tables.some(hasMainFields)),
  );
  const [mappingError, setMappingError] = useState("");
  /** Counts the readings of the file that were shown. */
  const [reading, setReading] = useState(1);
  const commit = useRef<HTMLButtonElement>(null);

  function showSource(next: OpenedSource): void {
    imports.showSource(next);
    setReading(reading + 1);
    setPrepared(undefined);
    setMappingError("");
  }
  /** Meanwhile nothing can be decided, for it would be lost. */
  const remap = (table: number | undefined, mapping: ColumnMapping, kind: MediaKind | undefined) =>
    runBusyOperation(async () => {
      try {
        const remapped =
          table === undefined ? withKindOfOthers(file.source, kind) : await file.remap(table, mapping, kind);
        await preparePlan(before, remapped);
        showSource(remapped);
        setIsMapping(false);
      } catch (error) {
        setMappingError(errorMessage(error));
      }
    });

  return (
    <section className="import-preview" aria-label={translateText("Importvorschau")}>
      <div>
        <h2>{translateText("Importvorschau")}</h2>
        <p className="quiet">
          {translateText(
            "Bestehende Standorte bleiben unverändert. Neue Exemplare benötigen Fach und Nummer im Fach.",
          )}
        </p>
      </div>
      {tables && (
        <ColumnMappingPanel
          tables={tables}
          unread={unread}
          isOpen={isMapping}
          onToggle={setIsMapping}
          busy={busy}
          error={mappingError}
          onChange={() => setPrepared(undefined)}
          onRemap={(...reading) => openChoices.leave(() => void remap(...reading))}
          onReset={() => openChoices.leave(() => showSource(file.source))}
        />
      )}
      {source.warnings.map((warning) => (
        <p key={warning} className="quiet">
          {translateText(warning)}
        </p>
      ))}
      {/* A backup comes back whole there, without a decision for each medium. */}
      {backup !== undefined && (
        <div className="row">
          <button
            type="button"
            data-field-id1988="4003"
            disabled={busy}
            onClick={() =>
              openChoices.leave(() => {
                imports.closePreview();
                void restoreFrom(backup);
              })
            }
          >
            <RotateCcw aria-hidden />
            {translateText("Sicherung einlesen")}
          </button>
        </div>
      )}
      <Totals {...plan} />
      {plan.rows.length > 0 ? (
        <div className="import-way">
          <h3>{translateText("Jeden Eintrag einzeln entscheiden")}</h3>
          <p className="quiet">
            {translateText("Anfangsbuchstabe wählt, Eingabetaste führt zum nächsten offenen Eintrag.")}
          </p>
        </div>
      ) : (
        <p className="empty">{translateText("In dieser Datei wurden keine Medien erkannt.")}</p>
      )}
      <EntryList
        key={reading}
        preview={preview}
        plan={plan}
        busy={busy}
        mayBegin={!busy && !isMapping}
        end={commit}
      />
      <footer className="import-actions">
        {isPrepared && (
          <p className="notice warning" role="alert" data-field-id1988="3391">
            <ShieldCheck aria-hidden />
            <span>
              {translateText(
                "Die Auswahl wird übernommen. Vorher musst du eine vollständige Schutzsicherung speichern.",
              )}
            </span>
          </p>
        )}
        <div className="row">
          <button
            type="button"
            data-field-id1988="3392"
            disabled={busy}
            onClick={() => openChoices.leave(imports.closePreview)}
          >
            {translateText("Abbrechen")}
          </button>
          <button
            ref={commit}
            type="button"
            className="primary"
            data-field-id1988="3393"
            disabled={busy || !plan.canCommit}
            onClick={() => (isPrepared ? imports.applyImport() : setPrepared(plan))}
          >
            {applying && isPrepared && <span className="spinner" />}
            {translateText(isPrepared ? "Schutzsicherung speichern und übernehmen" : "Übernahme vorbereiten")}
          </button>
        </div>
      </footer>
    </section>
  );
}

/** What the person says of all media of which the file doesn't. */
function withKindOfOthers(source: OpenedSource, kind: MediaKind | undefined): OpenedSource {
  if (!kind) return source;
  const candidates = source.candidates.map((candidate) =>
    candidate.album.kind ? candidate : withKind(candidate, kind),
  );
  return { ...source, candidates };
}

function Totals({ rows, added, updated, skipped, unresolved }: ImportPlan) {
  const { translateText, locale } = useRoot();
  const totals = [
    ["Neu", added],
    ["Aktualisiert", updated],
    ["Überspringen", skipped],
    ["Offen", unresolved],
  ] as const;
  const decided = rows.length > 0 ? 1 - unresolved / rows.length : 0;
  return (
    <div
      className="import-totals page-head"
      role="status"
      data-field-id1988="3380"
      style={{ backgroundSize: `${decided * 100}% 2px` }}
    >
      {totals.map(([label, count]) => (
        // Comes anew with its number, or a screen reader would say the number alone.
        <span key={`${label} ${count}`}>
          {withColon(translateText(label))} <strong>{formatCount(count, locale())}</strong>
        </span>
      ))}
    </div>
  );
}
