/** The page where the user saves the collection, restores or empties it, and removes the sample media. */
import {
  CircleAlert,
  CircleCheck,
  Download,
  HardDriveDownload,
  Library,
  RotateCcw,
  Trash2,
} from "lucide-react";
import { useEffect } from "react";
import { countDemoExamples } from "../records/samples";
import { hasRequestChannel } from "../ui/shell/base/bridge";
import { formatCount } from "../ui/shell/base/format-count";
import { ActionButton } from "../ui/shell/root/action-button";
import { useRoot, useRootState } from "../ui/shell/root/context";
import { SizeWarning } from "../ui/shell/root/size-warning";
import { isOccupied, type Root } from "../ui/shell/root/types";
import { DataFolderBackupProgress, useDataFolderBackup } from "./data-folder-backup";
import { BackupScopeChooser } from "./scope-chooser";
import "./backup-page.css";

export function BackupPage() {
  const root = useRoot();
  const { state, translateText, language, startRestore } = root;
  const scope = useRootState((current) => current.backupScope);
  const occupied = useRootState(isOccupied);
  const mayRestore = useRootState(root.restoreMayApply);
  const isEmpty = useRootState(({ items }) => items.length === 0);
  const dataFolder = useDataFolderBackup();
  return (
    <>
      <h2>{translateText("Sicherung und Rücksicherung")}</h2>
      <section className="card stack">
        <BackupScopeChooser
          lang={language()}
          value={scope}
          onChange={(backupScope) => state.set({ backupScope })}
          disabled={occupied}
        />
        <BackupStatus />
        <SizeWarning />
        <div className="row">
          <ActionButton
            id="3085"
            icon={<Download aria-hidden />}
            primary={!isEmpty}
            run={() => saveBackup(root)}
          >
            {translateText("JSON-Sicherung")}
          </ActionButton>
          <ActionButton id="3086" icon={<RotateCcw aria-hidden />} primary={isEmpty} run={startRestore}>
            {translateText("Sicherung einlesen")}
          </ActionButton>
          {root.store.hasPrivateStartup() && (
            <ActionButton
              id="3087"
              icon={<Library aria-hidden />}
              disabled={!mayRestore}
              run={root.openPreparedCollectionRestore}
            >
              {translateText("Vorbereiteten Bestand laden")}
            </ActionButton>
          )}
          {hasRequestChannel("paths") && (
            <ActionButton icon={<HardDriveDownload aria-hidden />} run={dataFolder.save}>
              {translateText("Klangfach-Daten sichern")}
            </ActionButton>
          )}
        </div>
        {dataFolder.percent !== undefined && <DataFolderBackupProgress percent={dataFolder.percent} />}
        {hasRequestChannel("paths") && (
          <p className="quiet">
            {translateText(
              "Die JSON-Sicherung enthält deine Sammlung und lässt sich hier wieder einlesen. „Klangfach-Daten sichern“ kopiert den ganzen Datenordner, auch Musikkatalog und Wiedergabelisten.",
            )}
          </p>
        )}
      </section>
      <SampleMedia />
      <Clearing />
    </>
  );
}

function saveBackup(root: Root): Promise<void> {
  return root.runBusyOperation(async () => {
    await root.writeAutomaticBackup(root.state.get().backupScope);
    root.showNotice(root.translateText("Sicherung erstellt"));
  });
}

function BackupStatus() {
  const { translateText, locale, refreshBackupStatus } = useRoot();
  // Other pages write full backups, too.
  useEffect(() => void refreshBackupStatus().catch(() => {}), [refreshBackupStatus]);
  const status = useRootState((state) => state.backupStatus);
  if (!status) return null;
  const last = status.lastBackupAt;
  return (
    <div className="stack">
      <p data-field-id1988="3084">
        <span className="quiet">{translateText("Letzte erfolgreiche Vollsicherung")}</span>
        <br />
        <strong>
          {last ? new Date(last).toLocaleString(locale()) : translateText("Noch keine Vollsicherung")}
        </strong>
      </p>
      <p className={status.dirty ? "notice warning" : "notice good"}>
        {status.dirty ? <CircleAlert aria-hidden /> : <CircleCheck aria-hidden />}
        <span>
          {translateText(
            status.dirty ? "Änderungen noch nicht gesichert" : "Alle Bestandsänderungen gesichert",
          )}
        </span>
      </p>
    </div>
  );
}

/** Offers the sample media to an empty collection, and their removal to one that has some. */
function SampleMedia() {
  const { translateText, locale, state } = useRoot();
  const count = useRootState(({ items }) => countDemoExamples(items));
  const canOffer = useRootState(
    ({ items, startFailure, demoOfferAnswered }) => items.length === 0 && !startFailure && !demoOfferAnswered,
  );
  const busy = useRootState((current) => current.busy);
  if (canOffer) {
    return (
      <div>
        <button
          type="button"
          data-field-id1988="3088"
          disabled={busy}
          onClick={() => state.set({ demoOfferShown: true })}
        >
          {translateText("Demodaten zum Ausprobieren?")}
        </button>
      </div>
    );
  }
  if (count === 0) return null;
  return (
    <section className="card stack">
      <h3>{translateText("Demodaten")}</h3>
      <p>
        <strong>
          {formatCount(count, locale())} {translateText("Testmedien im Bestand")}
        </strong>
      </p>
      <p>
        {translateText(
          "Die Demodaten können später vollständig aus dem Datenbestand entfernt werden. Deine selbst angelegten Daten bleiben dabei unverändert erhalten.",
        )}
      </p>
      <p className="quiet">
        {translateText(
          "Entfernt nur die mitgelieferten Testmedien. Eigene Einträge bleiben erhalten. Auch bearbeitete Demo-Einträge werden entfernt.",
        )}
      </p>
      <div>
        <button
          type="button"
          className="danger"
          data-field-id1988="3089"
          disabled={busy}
          onClick={() => state.set({ confirmation: { stage: 1, type: "demo" } })}
        >
          <Trash2 aria-hidden />
          {translateText("Demodaten löschen")}
        </button>
      </div>
    </section>
  );
}

function Clearing() {
  const { translateText, state } = useRoot();
  const busy = useRootState((current) => current.busy);
  return (
    <details className="card clearing" data-field-id1988="3090">
      <summary data-field-id1988="3951">{translateText("Bestand vollständig leeren")}</summary>
      <div className="stack">
        <p>
          {translateText(
            "Alle Einträge werden entfernt. Vorher wird eine JSON-Sicherung exportiert. Updates füllen die Sammlung nicht wieder auf.",
          )}
        </p>
        <div>
          <button
            type="button"
            className="danger"
            data-field-id1988="3091"
            disabled={busy}
            onClick={() => state.set({ confirmation: { stage: 1, type: "all" } })}
          >
            <Trash2 aria-hidden />
            {translateText("Zur leeren Rohversion")}
          </button>
        </div>
      </div>
    </details>
  );
}
