import { TriangleAlert } from "lucide-react";
import { backupKindsOf } from "../documents/backup-scope";
import { type KindChange, kindChangeLines } from "../documents/kind-changes";
import { kindLabel, type MediaKind } from "../records/kinds";
import { backupScopeTexts, backupScopeTextsFor } from "../texts/backup-scope";
import { keyedText } from "../texts/read";
import { withColon } from "../texts/with-colon";
import { formatCount } from "../ui/shell/base/format-count";
import { useRoot, useRootState } from "../ui/shell/root/context";
import type { RestorePreview } from "../ui/shell/store/restore";
import { BackupScopeChooser } from "./scope-chooser";

/** What a restore would do. Until the second tap the user can still choose the kinds. */
export function RestoreSummary({ stage, restore }: { stage: 1 | 2; restore: RestorePreview }) {
  const { translateText, locale, language, replanRestore } = useRoot();
  const busy = useRootState((state) => state.busy);
  const texts = backupScopeTextsFor(language());
  const { parsed, selectedKinds, plan } = restore;
  const count = (number: number) => formatCount(number, locale());
  const albums = parsed.albums.filter(({ kind }) => selectedKinds.includes(kind));
  return (
    <>
      <DamageNotice restore={restore} />
      <BackupScopeChooser
        lang={language()}
        value={selectedKinds}
        onChange={replanRestore}
        availableKinds={backupKindsOf(parsed)}
        disabled={busy || stage === 2}
        restore
      />
      <KindChanges changes={restore.kindChanges} />
      <p>
        <strong>{plan.fullRestore ? texts.full : texts.partial}</strong>
        {` · ${selectedKinds.map((kind) => translateText(kindLabel(kind))).join(", ")}`}
        <br />
        {count(albums.length)} {translateText("Einträge aus der Sicherung")}
      </p>
      <dl className="backup-status" data-field-id1988="3172">
        {(
          [
            ["Hinzufügen", plan.added],
            ["Bearbeiten", plan.edited],
            ["Löschen", plan.deleted],
          ] as const
        ).map(([german, number]) => (
          <div key={german}>
            <dt>{translateText(german)}</dt>
            <dd>{count(number)}</dd>
          </div>
        ))}
      </dl>
      {plan.conflicts.length > 0 && (
        <p className="notice warning">
          <TriangleAlert aria-hidden />
          <span>
            {withColon(texts.conflicts)} {count(plan.conflicts.length)}
            <br />
            {texts.kept}.
          </span>
        </p>
      )}
    </>
  );
}

/** Says which kinds can't be restored, and what would help. */
export function KindChanges({ changes }: { changes: readonly KindChange[] }) {
  const { translateText, language } = useRoot();
  if (changes.length === 0) return null;
  const nameOf = (kind: MediaKind) => translateText(kindLabel(kind));
  const kinds = [...new Set(changes.map(({ before }) => nameOf(before)))].join(", ");
  return (
    <p className="notice warning">
      <TriangleAlert aria-hidden />
      <span>
        {[
          keyedText(backupScopeTexts, language(), "otherKind", { kinds }),
          ...kindChangeLines(changes, nameOf),
        ].join("\n")}
      </span>
    </p>
  );
}

/** What is left of a collection that can't be read as a whole. */
export function DamageNotice({ restore }: { restore: RestorePreview }) {
  const { translateText, locale } = useRoot();
  if (!restore.damaged) return null;
  return (
    <p className="notice warning">
      <TriangleAlert aria-hidden />
      <span>
        <strong>{translateText("Dein bisheriger Bestand ist beschädigt.")}</strong>
        <br />
        {withColon(translateText("Noch lesbare Einträge"))}{" "}
        {formatCount(restore.before.albums.length, locale())}
        {Boolean(restore.damaged.stored.collection) && (
          <>
            <br />
            {translateText("Auch die beschädigten Daten bleiben gespeichert.")}
          </>
        )}
      </span>
    </p>
  );
}
