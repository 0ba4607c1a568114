/**
 * Shares the collection with other computers through a folder, and keeps backups there. Nothing changes the collection
 * unless the user has seen what would change, and says so.
 */
import { CircleAlert, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { type CloudFolderStatus, DEFAULT_CLOUD_SCOPE } from "../../shared/cloud-folder";
import { errorCode } from "../../shared/errors";
import { isPlainRecord } from "../../shared/json";
import type { Language } from "../../shared/languages";
import { withoutMark } from "../../shared/long-text";
import type { MediaKind } from "../../ui/collection/rules/kinds";
import {
  cloudBridgeAvailable,
  cloudStatus,
  configureCloud,
  runCloudOperation,
} from "../../ui/shell/base/cloud-requests";
import type { AppPreferences } from "../../ui/shell/preferences/preferences";
import type { Root } from "../../ui/shell/root/types";
import { type CloudTexts, cloudFailureHints, cloudTextsFor } from "../../ui/texts/cloud-panel";
import { damagedSettingsTexts } from "../../ui/texts/damaged-settings";
import { keyedText } from "../../ui/texts/read";
import { changeCollection } from "../change-collection";
import { BackupScopeChooser } from "../scope-chooser";
import { PreviewHeading } from "../sync-values";
import { usePanelTasks } from "../use-panel-tasks";
import { backupTime } from "./backup-time";
import { CHANGES } from "./change-lists";
import { CloudPreview } from "./cloud-preview";
import { CloudSetup, CloudToggles } from "./cloud-setup";
import {
  type AppliedSync,
  type CloudSync,
  type RestoreSource,
  SharedFileError,
  type SyncPreview,
} from "./contract";
import "./cloud-panel.css";

export interface CloudPanelProps {
  lang: Language;
  prefs: AppPreferences;
  sync: CloudSync;
  root: Pick<Root, "store" | "pickFileContent" | "locale">;
  blocked?: boolean;
  canApply?(): boolean;
  onApplied(applied: AppliedSync): Promise<void>;
  onBusyChange(busy: boolean): void;
  onClose?(): void;
}

const LOOK_MS = 60_000;
const SETTINGS_FILE = "Daten\\Einstellungen\\kf-cloud-v1.json";

export function CloudPanel(props: CloudPanelProps) {
  const { lang, prefs, sync, root, blocked = false, canApply, onApplied, onBusyChange, onClose } = props;
  const texts = cloudTextsFor(lang);
  const available = cloudBridgeAvailable();
  const failureText = (error: unknown) => {
    // The host is there, so the service could not start.
    if (available && errorCode(error) === "unavailable") {
      return keyedText(damagedSettingsTexts, lang, "settings", { file: SETTINGS_FILE });
    }
    const text = textOfCode(texts, errorCode(error));
    const file = error instanceof SharedFileError ? error.file : undefined;
    if (file) return `${text}\n${keyedText(cloudFailureHints, lang, "unreadable", { file })}`;
    // Each sync adds a file, and the program never removes one.
    return errorCode(error) === "limit" ? `${text}\n${keyedText(cloudFailureHints, lang, "full")}` : text;
  };
  const tasks = usePanelTasks({ blocked, onBusyChange, failureText });
  const { busy, disabled, setMessage } = tasks;
  const [message, hint] = tasks.message.split("\n");
  const [status, setStatus] = useState<CloudFolderStatus>();
  const [scope, setScope] = useState(DEFAULT_CLOUD_SCOPE);
  const [preview, setPreview] = useState<SyncPreview>();
  const [backups, setBackups] = useState<readonly RestoreSource[]>([]);
  const [kinds, setKinds] = useState<readonly MediaKind[]>();
  const [interrupted, setInterrupted] = useState(false);
  const isAsked = useRef(true);
  const connected = status?.connected === true;

  const run = (task: () => Promise<void>) =>
    tasks.run(async () => {
      try {
        await task();
      } catch (error) {
        // The folder has gone since the page asked for it.
        if (errorCode(error) === "disconnected") await loadStatus().catch(() => undefined);
        throw error;
      }
    });

  async function loadStatus(): Promise<void> {
    const loaded = await cloudStatus();
    setStatus(loaded);
    setScope(loaded.scope || DEFAULT_CLOUD_SCOPE);
  }

  async function readInterrupted(): Promise<void> {
    const state = await root.store.readSyncState().catch(() => undefined);
    if (state) setInterrupted(isPlainRecord(state.journal) && state.journal.phase === "local-applied");
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    loadStatus().catch(() => undefined);
    void readInterrupted();
  }, []);

  function show(next?: SyncPreview, list: readonly RestoreSource[] = [], asked = true): void {
    isAsked.current = asked;
    setPreview(next);
    setBackups(list);
  }

  const isLooking = status?.syncEnabled === true && connected && !busy && !preview;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the minute starts anew only with what is named here
  useEffect(() => {
    if (!isLooking) return undefined;
    const timer = setInterval(async () => {
      try {
        const found = await sync.previewCloudSync();
        if (tasks.isIdle() && hasNews(found)) show(found, [], false);
      } catch (error) {
        if (errorCode(error) !== "busy" && tasks.isIdle()) setMessage(failureText(error));
      }
    }, LOOK_MS);
    return () => clearInterval(timer);
  }, [isLooking, lang]);

  const configure = (changes: Parameters<typeof configureCloud>[0]) =>
    run(async () => {
      show();
      const next = await configureCloud(changes);
      setStatus(next);
      if (changes.syncEnabled && next.connected) show(await sync.previewCloudSync());
    });

  const selectFolder = () =>
    run(async () => {
      show();
      setStatus(await runCloudOperation("selectFolder"));
    });

  function leaveScope(): void {
    const name = scope.trim();
    if (status && name !== "" && name !== status.scope) void configure({ scope: name });
  }

  const previewSync = () => run(async () => show(await sync.previewCloudSync()));

  const mergeFile = () =>
    run(async () => {
      show(preview);
      const { content } = await root.pickFileContent();
      show(await sync.previewBackupMerge(withoutMark(content)));
    });

  const backUp = () =>
    run(async () => setMessage(`${texts.backupSaved}: ${await sync.writeCloudBackup(prefs, kinds)}`));

  const list = (read: () => Promise<RestoreSource[]>) =>
    run(async () => {
      show();
      const found = await read();
      show(undefined, found);
      if (found.length === 0) setMessage(texts.empty);
    });
  const listCloud = () => list(async () => (await sync.listCloudBackups()).map(({ name }) => ({ name })));
  const listLocal = () =>
    list(async () => {
      const copies = await root.store.listSafetyCopies();
      return copies.map(({ id, createdAt }) => ({
        name: new Date(createdAt).toLocaleString(root.locale()),
        localBackupId: id,
      }));
    });
  const previewRestore = (source: RestoreSource) =>
    run(async () => show(await sync.previewCloudRestore(source)));

  /** The choice shows at once; what follows from it may take a moment. */
  async function choose(shown: SyncPreview, key: string, side: "local" | "remote"): Promise<void> {
    const chosen = { ...shown, choices: { ...shown.choices, [key]: side } };
    setPreview(chosen);
    // Whoever has chosen again or gone on meanwhile sees that.
    const replace = (next: SyncPreview) => setPreview((current) => (current === chosen ? next : current));
    try {
      replace(await sync.buildSyncPreview(shown, chosen.choices));
    } catch (error) {
      replace(shown);
      setMessage(failureText(error));
    }
  }

  const apply = (shown: SyncPreview) =>
    run(async () => {
      const change = async () => onApplied(await sync.applySyncPreview(shown, prefs, canApply));
      await changeCollection(root.store, change, (items) => onApplied({ items })).finally(readInterrupted);
      show();
      setMessage(texts.applied);
      if (available) await loadStatus();
    });

  const setup = (
    <CloudSetup
      key="setup"
      texts={texts}
      connected={connected}
      scope={scope}
      disabled={disabled}
      onScope={setScope}
      onScopeLeft={leaveScope}
      onFolder={selectFolder}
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
            onClick={previewSync}
          >
            {texts.preview}
          </button>
          <button
            type="button"
            data-field-id1988="3835"
            disabled={disabled || !available}
            onClick={mergeFile}
          >
            {texts.merge}
          </button>
        </div>
        <p className="quiet">{texts.mergeHelp}</p>
      </section>
      <section className="stack">
        <h3>{texts.backup}</h3>
        <div className="row">
          <button type="button" data-field-id1988="3836" disabled={!canBackUp} onClick={backUp}>
            {texts.now}
          </button>
          <button type="button" data-field-id1988="3837" disabled={!canBackUp} onClick={listCloud}>
            {texts.restore}
          </button>
          <button
            type="button"
            data-field-id1988="3838"
            disabled={disabled || !available}
            onClick={listLocal}
          >
            {texts.localBackups}
          </button>
        </div>
        <BackupScopeChooser lang={lang} value={kinds} onChange={setKinds} disabled={disabled} />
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
      <CloudToggles texts={texts} status={status} disabled={disabled} onToggle={configure} />
      {!available && (
        <p className="notice warning" data-field-id1988="3827">
          <CircleAlert aria-hidden />
          <span>{texts.unavailable}</span>
        </p>
      )}
      {interrupted && (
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
          <p data-field-id1988="3851">
            {message}
            {hint && <span className="cloud-hint">{hint}</span>}
          </p>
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
                  onClick={() => previewRestore(source)}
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
          isAsked={isAsked.current}
          onKinds={(chosen) =>
            previewRestore({
              name: preview.sourceName ?? "",
              ...(preview.localBackupId !== undefined && { localBackupId: preview.localBackupId }),
              ...(chosen && { kinds: chosen }),
            })
          }
          onChoose={(key, side) => choose(preview, key, side)}
          onApply={() => apply(preview)}
          onCancel={() => {
            show();
            setMessage("");
          }}
        />
      )}
      {connected ? [actions, setup] : [setup, actions]}
      <p className="quiet">{texts.offline}</p>
    </section>
  );
}

/** An empty look in the background is no reason to show anything. */
function hasNews({ counts, conflicts, localChanges, cloudChanges }: SyncPreview): boolean {
  const isChange = [counts, localChanges, cloudChanges].some((changes) =>
    CHANGES.some((change) => (changes?.[change].length ?? 0) > 0),
  );
  return isChange || conflicts.length > 0;
}

function textOfCode(texts: CloudTexts, code = "failed"): string {
  const text: unknown = Object.hasOwn(texts, code) ? texts[code as keyof CloudTexts] : undefined;
  return typeof text === "string" ? text : texts.failed;
}
