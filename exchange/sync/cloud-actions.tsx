/** What can be done with the shared folder, and the backups in it to choose from. */
import type { Language } from "../../shared/languages";
import type { CloudTexts } from "../../texts/cloud-panel";
import { cloudBridgeAvailable } from "../../ui/shell/base/cloud-requests";
import { useStore } from "../../ui/shell/base/store";
import { BackupScopeChooser } from "../scope-chooser";
import { PreviewHeading } from "../sync-values";
import { backupTime } from "./backup-time";
import type { CloudFlow } from "./cloud-flow";

interface CloudPartProps {
  flow: CloudFlow;
  texts: CloudTexts;
  disabled: boolean;
}

export function CloudActions({ flow, texts, lang, disabled }: CloudPartProps & { lang: Language }) {
  const { status, preview, kinds } = useStore(flow.state, (state) => state);
  const available = cloudBridgeAvailable();
  const isReady = !disabled && status?.connected === true;
  const canSync = isReady && status.syncEnabled;
  const canBackUp = isReady && status.backupEnabled;
  return (
    <div className="cloud-actions">
      <section className="stack">
        <h3>{texts.sync}</h3>
        <div className="row">
          <button
            type="button"
            className={canSync && !preview ? "primary" : undefined}
            data-field-id1988="3834"
            disabled={!canSync}
            onClick={flow.previewSync}
          >
            {texts.preview}
          </button>
          <button
            type="button"
            data-field-id1988="3835"
            disabled={disabled || !available}
            onClick={flow.mergeFile}
          >
            {texts.merge}
          </button>
        </div>
        <p className="quiet">{texts.mergeHelp}</p>
      </section>
      <section className="stack">
        <h3>{texts.backup}</h3>
        <div className="row">
          <button type="button" data-field-id1988="3836" disabled={!canBackUp} onClick={flow.backUp}>
            {texts.now}
          </button>
          <button
            type="button"
            data-field-id1988="3837"
            disabled={!canBackUp}
            onClick={flow.listCloudBackups}
          >
            {texts.restore}
          </button>
          <button
            type="button"
            data-field-id1988="3838"
            disabled={disabled || !available}
            onClick={flow.listSafetyCopies}
          >
            {texts.localBackups}
          </button>
        </div>
        <BackupScopeChooser
          lang={lang}
          value={kinds}
          onChange={(chosen) => flow.state.set({ kinds: chosen })}
          disabled={disabled}
        />
      </section>
    </div>
  );
}

export function CloudBackups({ flow, texts, locale, disabled }: CloudPartProps & { locale: string }) {
  const backups = useStore(flow.state, (state) => state.backups);
  if (backups.length === 0) return null;
  return (
    <section className="cloud-backups">
      <PreviewHeading>{texts.date}</PreviewHeading>
      <ol>
        {backups.map((source, index) => (
          <li key={source.localBackupId ?? source.name}>
            <button
              type="button"
              className="flat"
              data-field-id1988="3840"
              data-field-key1988={source.localBackupId ?? source.name}
              disabled={disabled}
              onClick={() => flow.previewRestore(source)}
            >
              {index + 1}. {backupTime(source.name, locale)}
            </button>
          </li>
        ))}
      </ol>
    </section>
  );
}
