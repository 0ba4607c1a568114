/** Where the collection is shared and under which name, and what of it is switched on. */
import { FolderSync } from "lucide-react";
import { type CloudFolderStatus, LONGEST_CLOUD_SCOPE } from "../../shared/cloud-folder";
import type { CloudTexts } from "../../texts/cloud-panel";
import { withColon } from "../../texts/with-colon";
import { cloudBridgeAvailable } from "../../ui/shell/base/cloud-requests";

interface CloudTogglesProps {
  texts: CloudTexts;
  /** Absent until the host has told it. */
  status: CloudFolderStatus | undefined;
  disabled: boolean;
  onToggle(changes: { syncEnabled: boolean } | { backupEnabled: boolean }): void;
}

export function CloudToggles({ texts, status, disabled, onToggle }: CloudTogglesProps) {
  return (
    <div className="cloud-toggles">
      <Toggle
        id={3828}
        name={texts.sync}
        texts={texts}
        on={status?.syncEnabled}
        isNext={status?.connected === true && !status.syncEnabled && !status.backupEnabled}
        disabled={disabled}
        onToggle={(syncEnabled) => onToggle({ syncEnabled })}
      />
      <Toggle
        id={3829}
        name={texts.backup}
        texts={texts}
        on={status?.backupEnabled}
        disabled={disabled}
        onToggle={(backupEnabled) => onToggle({ backupEnabled })}
      />
      <p className="cloud-connection">
        {withColon(texts.status)} {status?.connected ? texts.connected : texts.disconnected}
        {status?.folderName && (
          <>
            {` · ${withColon(texts.folderName)} `}
            <b>{status.folderName}</b>
          </>
        )}
      </p>
    </div>
  );
}

interface ToggleProps {
  id: number;
  name: string;
  texts: CloudTexts;
  /** Not known yet when absent. */
  on: boolean | undefined;
  /** Nothing else on the page works before. */
  isNext?: boolean;
  disabled: boolean;
  onToggle(on: boolean): void;
}

function Toggle({ id, name, texts, on, isNext = false, disabled, onToggle }: ToggleProps) {
  return (
    <button
      type="button"
      role="switch"
      className={isNext ? "next" : undefined}
      aria-checked={on === true}
      data-field-id1988={id}
      disabled={disabled || on === undefined}
      onClick={() => onToggle(!on)}
    >
      {withColon(name)} {on ? texts.on : texts.off}
    </button>
  );
}

interface CloudSetupProps {
  texts: CloudTexts;
  connected: boolean;
  /** The name of the shared collection, as far as it is typed. */
  scope: string;
  disabled: boolean;
  onScope(scope: string): void;
  onScopeLeft(): void;
  onFolder(): void;
}

export function CloudSetup(props: CloudSetupProps) {
  const { texts, connected, scope, disabled, onScope, onScopeLeft, onFolder } = props;
  return (
    <section className="stack cloud-setup">
      <div className="cloud-scope">
        <label className="field" data-field-id1988="3830">
          {texts.scope}
          <input
            data-field-id1988="3831"
            maxLength={LONGEST_CLOUD_SCOPE}
            value={scope}
            disabled={disabled}
            onChange={({ target }) => onScope(target.value)}
            onBlur={onScopeLeft}
          />
        </label>
        <button
          type="button"
          className={connected ? undefined : "primary"}
          data-field-id1988="3832"
          disabled={disabled || !cloudBridgeAvailable()}
          onClick={onFolder}
        >
          <FolderSync aria-hidden />
          {texts.folder}
        </button>
      </div>
      <details className="cloud-wizard" open={!connected}>
        <summary data-field-id1988="3833">{texts.wizard}</summary>
        <ol>
          {texts.steps.map((step) => (
            <li key={step} data-field-key1988={step}>
              {step}
            </li>
          ))}
        </ol>
        <p className="quiet">{texts.provider}</p>
      </details>
      <p className="quiet">{texts.auto}</p>
    </section>
  );
}
