/*
 * Shows what a planned restore would do before it is confirmed: the chosen kinds, the number of
 * entries taken from the backup, and how many would be added, edited or deleted. It holds no state
 * of its own. A new choice of kinds goes to `replanRestore`, and the figures are read from the
 * confirmation's `restore`, so choice and plan have to be renewed there together. The chooser is
 * locked at stage 2 and while the app is busy, which keeps the plan from changing under the last
 * tap. A damaged collection is announced above everything else.
 */
import { TriangleAlert } from "lucide-react";
import { backupKindsOf, kindCode } from "../../../exchange/backup-scope";
import type { RestorePreview } from "../../../exchange/restore";
import { BackupScopeChooser } from "../../../exchange/scope-chooser";
import { backupScopeTextsFor } from "../../texts/backup-scope";
import { formatCount } from "../format-count";
import { useRoot, useRootState } from "../root/context";
import type { ChangeProps } from "./changes";

/** What a restore would do. Until the second tap the user can still choose the kinds. */
export function RestoreSummary({ confirmation: { stage, restore } }: ChangeProps<"restore">) {
  const { translateText, locale, language, replanRestore } = useRoot();
  const busy = useRootState((state) => state.busy);
  const texts = backupScopeTextsFor(language());
  const { parsed, selectedKinds, plan } = restore;
  const count = (number: number) => formatCount(number, locale());
  // The parsed backup still holds every kind it came with, so the count is narrowed to the chosen
  // ones. With 10 albums of a chosen kind and 5 of another, it shows 10.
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
      <p>
        <strong>{plan.fullRestore ? texts.full : texts.partial}</strong>
        {` · ${selectedKinds.map(kindCode).join(", ")}`}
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
            {texts.conflicts}: {count(plan.conflicts.length)}
            <br />
            {texts.kept}.
          </span>
        </p>
      )}
    </>
  );
}

/** What is left of a collection that can't be read as a whole. */
export function DamageNotice({ restore }: { restore: RestorePreview }) {
  const { translateText, locale } = useRoot();
  // Shows nothing for an intact collection. Otherwise it counts the entries that could still be
  // read, and mentions the damaged data only if a stored collection is there.
  if (!restore.damaged) return null;
  return (
    <p className="notice warning">
      <TriangleAlert aria-hidden />
      <span>
        <strong>{translateText("Dein bisheriger Bestand ist beschädigt.")}</strong>
        <br />
        {translateText("Noch lesbare Einträge")}: {formatCount(restore.before.albums.length, locale())}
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
