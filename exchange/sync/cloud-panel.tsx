/**
 * Shares the collection with other computers through a folder, and keeps backups there. Nothing changes the collection
 * unless the user has seen what would change, and says so.
 */
import { CircleAlert, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { cloudBridgeAvailable } from "../../ui/shell/base/cloud-requests";
import { useStore } from "../../ui/shell/base/store";
import { cloudTextsFor } from "../../ui/texts/cloud-panel";
import { BackupScopeChooser } from "../scope-chooser";
import { PanelMessage, PreviewHeading } from "../sync-values";
import { backupTime } from "./backup-time";
import { type CloudFlowOptions, createCloudFlow } from "./cloud-flow";
import { CloudPreview } from "./cloud-preview";
import { CloudSetup, CloudToggles } from "./cloud-setup";
import "./cloud-panel.css";

interface CloudPanelProps extends CloudFlowOptions {
  onClose?(): void;
}

export function CloudPanel(props: CloudPanelProps) {
  const given = useRef(props);
  useEffect(() => {
    given.current = props;
  });
  const [flow] = useState(() => createCloudFlow(() => given.current));
  useEffect(() => flow.open(), [flow]);

  const { lang, root, blocked = false, onClose } = props;
  const texts = cloudTextsFor(lang);
  const available = cloudBridgeAvailable();
  const { busy, message, tone } = useStore(flow.tasks.state, (state) => state);
  const { status, scope, preview, backups, kinds, isAsked, isInterrupted } = useStore(
    flow.state,
    (state) => state,
  );
  const disabled = busy || blocked;
  const connected = status?.connected === true;

  const setup = (
    <CloudSetup
      key="setup"
      texts={texts}
      connected={connected}
      scope={scope}
      disabled={disabled}
      onScope={(typed) => flow.state.set({ scope: typed })}
      onScopeLeft={flow.leaveScope}
      onFolder={flow.selectFolder}
    />
  );

  const canSync = !disabled && connected && status.syncEnabled;
  const canBackUp = !disabled && connected && status.backupEnabled;
  const actions = (
    <div className="cloud-actions" key="actions">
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

  return (
    <section className="cloud-panel" aria-label={texts.title}>
      <header className="cloud-heading">
        {/* No line begins with a dot. */}
        <h2>{texts.title.replaceAll(" ·", "\u00a0·")}</h2>
        {onClose && (
          <button
            type="button"
            className="icon"
            aria-label={texts.close}
            data-field-id1988="3826"
            onClick={onClose}
          >
            <X aria-hidden />
          </button>
        )}
      </header>
      <CloudToggles texts={texts} status={status} disabled={disabled} onToggle={flow.configure} />
      {!available && (
        <p className="notice warning" data-field-id1988="3827">
          <CircleAlert aria-hidden />
          <span>{texts.unavailable}</span>
        </p>
      )}
      {isInterrupted && (
        <p className="notice warning" data-field-id1988="3839">
          <CircleAlert aria-hidden />
          <span>{texts.interrupted}</span>
        </p>
      )}
      <div className="panel-state" role="status">
        {busy && (
          <p data-field-id1988="3850">
            <span className="spinner" /> {texts.busy}
          </p>
        )}
        {message && (
          <div data-field-id1988="3851">
            <PanelMessage message={message} tone={tone} />
          </div>
        )}
      </div>
      {backups.length > 0 && (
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
                  {index + 1}. {backupTime(source.name, root.locale())}
                </button>
              </li>
            ))}
          </ol>
        </section>
      )}
      {preview && (
        <CloudPreview
          lang={lang}
          texts={texts}
          preview={preview}
          disabled={disabled}
          isAsked={isAsked}
          onKinds={(chosen) =>
            flow.previewRestore({
              name: preview.sourceName ?? "",
              ...(preview.localBackupId !== undefined && { localBackupId: preview.localBackupId }),
              ...(chosen && { kinds: chosen }),
            })
          }
          onChoose={flow.choose}
          onApply={flow.apply}
          onCancel={flow.cancel}
        />
      )}
      {connected ? [actions, setup] : [setup, actions]}
      <p className="quiet">{texts.offline}</p>
    </section>
  );
}
