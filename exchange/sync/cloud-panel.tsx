/**
 * Shares the collection with other computers through a folder, and keeps backups there. Nothing changes the collection
 * unless the user has seen what would change, and says so.
 */
import { CircleAlert, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { cloudTextsFor } from "../../texts/cloud-panel";
import { cloudBridgeAvailable } from "../../ui/shell/base/cloud-requests";
import { useStore } from "../../ui/shell/base/store";
import { PanelMessage } from "../sync-values";
import { CloudActions, CloudBackups } from "./cloud-actions";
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
  const { status, scope, preview, isAsked, isInterrupted } = useStore(flow.state, (state) => state);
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

  const actions = <CloudActions key="actions" flow={flow} texts={texts} lang={lang} disabled={disabled} />;

  return (
    <section className="cloud-panel" data-connected={connected} aria-label={texts.title}>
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
      <CloudBackups flow={flow} texts={texts} locale={root.locale()} disabled={disabled} />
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
