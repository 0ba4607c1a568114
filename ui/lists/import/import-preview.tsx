/** Shows what a file would do to the collection, and asks about each of its media. Nothing changes before the end. */
import { ShieldCheck } from "lucide-react";
import { useCallback, useMemo, useState } from "react";
import type { ColumnMapping } from "../../../exchange/documents/import/fields";
import type { OpenFile } from "../../../exchange/documents/import/open-file";
import {
  type ImportDecision,
  type ImportDecisions,
  noDecisions,
  type PlannedSource,
  planImport,
  preparePlan,
} from "../../../exchange/documents/import/plan";
import { registerCollection } from "../../../exchange/documents/import/register";
import { errorMessage } from "../../../shared/errors";
import type { MediaRecord } from "../../collection/rules/record";
import { formatCount } from "../../shell/base/format-count";
import { useAfterPaint } from "../../shell/base/use-after-paint";
import { useRoot, useRootState } from "../../shell/root/context";
import { CardWindow } from "./card-window";
import { ColumnMappingPanel } from "./column-mapping";
import { type ChangeDecision, ImportCard } from "./import-card";

export interface ImportPreviewProps {
  file: OpenFile;
  /** The collection that the import is planned for. */
  before: readonly MediaRecord[];
  busy: boolean;
  onApply(source: PlannedSource, decisions: ImportDecisions): Promise<void>;
  onClose(): void;
}

export function ImportPreview1010({ file, before, busy, onApply, onClose }: ImportPreviewProps) {
  const { translateText } = useRoot();
  const applying = useRootState((state) => state.busy);
  const [source, setSource] = useState(file.source);
  const [decisions, setDecisions] = useState(noDecisions);
  /** The second press takes over; each change asks for the first one again. */
  const [isPrepared, setIsPrepared] = useState(false);
  const [mappingError, setMappingError] = useState("");
  const asked = useAfterPaint(useMemo(() => ({ source, decisions }), [source, decisions]));
  const plan = useMemo(() => planImport(before, asked.source, asked.decisions), [before, asked]);
  // What is typed shows at once; the plan follows a moment later.
  const isCurrent = asked.source === source && asked.decisions === decisions;
  const { places } = registerCollection(before);

  const changeDecision = useCallback<ChangeDecision>((row, change) => {
    setIsPrepared(false);
    setDecisions((current) => {
      const next = new Map(current);
      const { key } = row.candidate;
      if (change) next.set(key, changed(current.get(key), change, row.targetId));
      else next.delete(key);
      return next;
    });
  }, []);

  function showSource(next: typeof source): void {
    setSource(next);
    setDecisions(noDecisions);
    setMappingError("");
    setIsPrepared(false);
  }
  async function remap(table: number, mapping: ColumnMapping): Promise<void> {
    try {
      const remapped = await file.remap(table, mapping);
      await preparePlan(before, remapped);
      showSource(remapped);
    } catch (error) {
      setMappingError(errorMessage(error));
    }
  }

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
      {file.source.tables && (
        <ColumnMappingPanel
          tables={file.source.tables}
          isEmpty={file.source.candidates.length === 0}
          busy={busy}
          error={mappingError}
          onChange={() => setIsPrepared(false)}
          onRemap={remap}
          onReset={() => showSource(file.source)}
        />
      )}
      {source.warnings.map((warning) => (
        <p key={warning} className="quiet">
          {translateText(warning)}
        </p>
      ))}
      <Totals {...plan} />
      {plan.rows.length > 0 ? (
        <h3>{translateText("Jeden Eintrag einzeln entscheiden")}</h3>
      ) : (
        <p className="empty">{translateText("In dieser Datei wurden keine Medien erkannt.")}</p>
      )}
      <CardWindow
        key={source.candidates[0]?.key ?? ""}
        count={plan.rows.length}
        renderCards={(start, end) =>
          plan.rows.slice(start, end).map((row, index) => {
            const decision = decisions.get(row.candidate.key);
            const place = places.get(decision?.targetId || row.targetId || "") ?? -1;
            return (
              <ImportCard
                key={row.candidate.key}
                row={decision === row.decision ? row : withDecision(row, decision)}
                number={start + index + 1}
                before={before}
                existing={before[place]}
                planned={plan.items[place]}
                busy={busy}
                onDecide={changeDecision}
              />
            );
          })
        }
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
          <button type="button" data-field-id1988="3392" disabled={busy} onClick={onClose}>
            {translateText("Abbrechen")}
          </button>
          <button
            type="button"
            className="primary"
            data-field-id1988="3393"
            disabled={busy || !plan.canCommit || !isCurrent}
            onClick={() => (isPrepared ? onApply(source, decisions) : setIsPrepared(true))}
          >
            {applying && <span className="spinner" />}
            {translateText(isPrepared ? "Schutzsicherung speichern und übernehmen" : "Übernahme vorbereiten")}
          </button>
        </div>
      </footer>
    </section>
  );
}

function changed(
  current: ImportDecision | undefined,
  change: Partial<ImportDecision>,
  targetId: string | undefined,
): ImportDecision {
  if (change.action === "update") {
    return { action: "update", targetId: current?.targetId ?? targetId ?? "" };
  }
  const album = change.album && { ...current?.album, ...change.album };
  return { action: "skip", ...current, ...change, ...(album && { album }) };
}

/** The row as the person has just decided it, until the plan has followed. */
function withDecision<Row extends { decision?: ImportDecision }>(
  { decision: _, ...row }: Row,
  decision: ImportDecision | undefined,
) {
  return { ...row, ...(decision && { decision }) };
}

interface TotalsProps {
  added: number;
  updated: number;
  skipped: number;
  unresolved: number;
}

function Totals({ added, updated, skipped, unresolved }: TotalsProps) {
  const { translateText, locale } = useRoot();
  const totals = [
    ["Neu", added],
    ["Aktualisiert", updated],
    ["Überspringen", skipped],
    ["Offen", unresolved],
  ] as const;
  return (
    <div className="import-totals page-head" role="status" data-field-id1988="3380">
      {totals.map(([label, count]) => (
        <span key={label}>
          {translateText(label)}: <strong>{formatCount(count, locale())}</strong>
        </span>
      ))}
    </div>
  );
}
