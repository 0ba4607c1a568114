/** Shows where the data lies, and chooses the folders for music, backups and exports. */
import { CircleAlert, CircleCheck, FolderOpen } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import type { MusicRoot3000, MusicSettings1500 } from "../../../shared/music";
import { translateKey, translateSettingsText } from "../../../texts/translate";
import type { DataFolders } from "../../shell/base/path-requests";
import { useStore } from "../../shell/base/store";
import { useRoot } from "../../shell/root/context";
import { UNSAVED_FIELDS, useOpenChoices } from "../../shell/root/open-choices";
import { musicSourceLabel } from "../request";
import { createDataPaths, type DataPaths, type DataPathsState } from "./data-paths";
import { SourceDiscoveryDialog1980 } from "./discovery-dialog";
import { FolderRow } from "./folder-row";
import { PrivateOneDriveSettings2001 } from "./onedrive-share";
import { reveal } from "./reveal";
import { SourceModeSelect6800 } from "./source-mode";
import { furtherRoots, type SourceRow, sourceRows } from "./source-rows";
import { SourceEnabledSwitch3000 } from "./source-switch";

interface DataPathsPageProps {
  lang: string;
  tr(german: string): string;
  onMusicChanged(): void;
}

export function DataPathsPage() {
  const root = useRoot();
  return (
    <DataPathsPage1950
      lang={root.language()}
      tr={root.translateText}
      onMusicChanged={() => window.dispatchEvent(new CustomEvent("kf-music-sources1950"))}
    />
  );
}

function DataPathsPage1950({ lang, onMusicChanged, tr }: DataPathsPageProps) {
  const [paths] = useState(() => createDataPaths(onMusicChanged));
  const state = useStore(paths.state, (current) => current);
  const { busy, failure, folders, saved, settings, unsaved } = state;
  const text = (german: string) => translateSettingsText(lang, german);
  useEffect(() => void paths.load(), [paths]);
  useOpenChoices(UNSAVED_FIELDS, unsaved);

  return (
    <div className="data-paths">
      <h2>{text("Datenpfade & Musikquellen")}</h2>
      <p className="quiet">
        {text(
          "Die Programmdaten werden hier nur angezeigt. Musikquellen und Ausgabeordner lassen sich auswählen. Eine neue Musikquelle verschiebt keine Musikdateien.",
        )}
      </p>
      {settings && <MusicFolders lang={lang} paths={paths} state={state} settings={settings} />}
      {folders && <DataFolderRows lang={lang} paths={paths} state={state} folders={folders} />}
      {!folders && busy && (
        <div className="empty">
          <span className="spinner" />
        </div>
      )}
      {failure && (
        <p ref={reveal} className="notice danger" role="alert" data-field-id1988={3284}>
          <CircleAlert aria-hidden />
          <span>{translateKey(lang, failure)}</span>
        </p>
      )}
      {saved && (
        <p ref={reveal} className="notice good" role="status" data-field-id1988={3285}>
          <CircleCheck aria-hidden />
          <span>{tr("Gespeichert")}</span>
        </p>
      )}
      <div className="row">
        <button
          type="button"
          className="primary"
          data-field-code="3.4.7"
          disabled={busy || !folders || !settings}
          onClick={() => void paths.save()}
        >
          {tr("Speichern")}
        </button>
        <button
          type="button"
          data-field-code="3.4.6"
          disabled={busy || !folders || !settings}
          onClick={() => void paths.check()}
        >
          {text("Verfügbarkeit prüfen")}
        </button>
      </div>
      {/* Below the buttons, so that it brings them into view. */}
      {unsaved && (
        <p ref={reveal} className="notice warning" role="status" data-field-id1988={4086}>
          <CircleAlert aria-hidden />
          <span>{text("Geänderte Ordner gelten erst nach dem Speichern.")}</span>
        </p>
      )}
    </div>
  );
}

interface SectionProps {
  lang: string;
  paths: DataPaths;
  state: DataPathsState;
}

function MusicFolders({ lang, paths, settings, state }: SectionProps & { settings: MusicSettings1500 }) {
  const { busy } = state;
  const mode = settings.sourceMode6800;
  const text = (german: string) => translateSettingsText(lang, german);
  const key = (name: string) => translateKey(lang, name);
  const rows = {
    primary: { code: "3.4.2", label: key("primarySource") },
    fallback: { code: "3.4.3", label: key("fallbackSource") },
    additional: {
      code: "3.4.8",
      label: mode ? "OneDrive/Klangfach" : text("Zusätzliche Musikquelle (USB / HDD / SSD)"),
    },
  };
  const switchOf = (root: MusicRoot3000 | undefined, label?: string) => (
    <SourceEnabledSwitch3000
      lang={lang}
      root={root}
      {...(label && { label })}
      disabled={busy}
      onChange={(id, enabled) => void paths.switchSource(id, enabled)}
    />
  );

  const chosenRow = ({ canChoose, path, role, root }: SourceRow): ReactNode => {
    const { code, label } = rows[role];
    return (
      <PathRow
        key={role}
        lang={lang}
        code={code}
        label={label}
        path={path}
        isAvailable={state.availability[role]}
      >
        {switchOf(root, label)}
        {canChoose && (
          <ChooseButton lang={lang} code={code} disabled={busy} onClick={() => paths.chooseMusic(role)} />
        )}
      </PathRow>
    );
  };

  return (
    <section className="card">
      <h3>{key("sources")}</h3>
      {mode && (
        <SourceModeSelect6800
          mode={mode}
          lang={lang}
          disabled={busy}
          onChange={(chosen) => void paths.setMode(chosen)}
        />
      )}
      <ul className="list">
        {!mode && settings.windowsMusicPath1980 && (
          <FolderRow
            label={`Windows · ${key("music")}`}
            place={<span data-field-id1988={3283}>{settings.windowsMusicPath1980}</span>}
          >
            <button
              type="button"
              data-field-code="3.4.59"
              disabled={busy}
              onClick={() => void paths.takeWindowsMusic()}
            >
              {key("primarySource")}
            </button>
          </FolderRow>
        )}
        {sourceRows(settings).map(chosenRow)}
        {furtherRoots(settings).map((root) => (
          <PathRow
            key={root.id}
            lang={lang}
            label={musicSourceLabel(lang, root)}
            path={root.path || "OneDrive/Klangfach"}
            isAvailable={state.availability[root.id]}
          >
            {switchOf(root)}
          </PathRow>
        ))}
      </ul>
      <div className="row">
        {!mode && (
          <SourceDiscoveryDialog1980
            lang={lang}
            settings={settings}
            visible
            automatic={false}
            onChanged={paths.takeSettings}
          />
        )}
        {mode !== "home" && settings.additionalRoot && (
          <button type="button" data-field-code="3.4.8.2" disabled={busy} onClick={paths.deselectAdditional}>
            {text("Zusätzliche Quelle abwählen")}
          </button>
        )}
      </div>
      {mode !== "home" && (
        <PrivateOneDriveSettings2001
          lang={lang}
          disabled={busy}
          onChanged={() => void paths.shareChanged()}
        />
      )}
      <p className="quiet">
        {text(
          "Bekannte Windows-Datenträger werden über ihre Kennung wiedererkannt. Umbenannte oder verschobene Musik wird nach einem Quellenlauf anhand geprüfter Inhalte zugeordnet. Bewertungen und Listen bleiben erhalten. Nicht eindeutige Dateien werden nicht automatisch zugeordnet.",
        )}
      </p>
    </section>
  );
}

function DataFolderRows({ folders, lang, paths, state }: SectionProps & { folders: DataFolders }) {
  const text = (german: string) => translateSettingsText(lang, german);
  const outputs = [
    { kind: "backup", code: "3.4.4", label: text("Sicherungsordner") },
    { kind: "export", code: "3.4.5", label: text("Exportordner") },
  ] as const;
  return (
    <section className="card">
      <ul className="list">
        <PathRow
          lang={lang}
          code="3.4.1"
          label={text("Programmdaten und Sammlung")}
          path={folders.dataPath}
          isAvailable={state.availability.dataPath}
        />
        {outputs.map(({ code, kind, label }) => (
          <PathRow
            key={kind}
            lang={lang}
            code={code}
            label={label}
            path={folders[kind]}
            isAvailable={state.availability[kind]}
          >
            <ChooseButton
              lang={lang}
              code={code}
              disabled={state.busy}
              onClick={() => paths.chooseOutput(kind)}
            />
          </PathRow>
        ))}
      </ul>
    </section>
  );
}

interface PathRowProps {
  lang: string;
  /** The field number of the label. */
  code?: string;
  label: string;
  path: string | null;
  /** What the last check found; absent when there was none. */
  isAvailable: boolean | undefined;
  children?: ReactNode;
}

function PathRow({ children, code, isAvailable, label, lang, path }: PathRowProps) {
  const text = (german: string) => translateSettingsText(lang, german);
  return (
    <FolderRow
      label={<span data-field-code={code}>{label}</span>}
      place={
        <>
          <span data-field-id1988={3282}>{path || text("Noch nicht eingerichtet")}</span>
          {path && isAvailable !== undefined && (
            <span className="availability" data-available={isAvailable}>
              {text(isAvailable ? "Verfügbar" : "Nicht verfügbar oder keine Berechtigung")}
            </span>
          )}
        </>
      }
    >
      {children}
    </FolderRow>
  );
}

interface ChooseButtonProps {
  lang: string;
  /** The field number of the folder's label. */
  code: string;
  disabled: boolean;
  onClick(): Promise<void>;
}

function ChooseButton({ code, disabled, lang, onClick }: ChooseButtonProps) {
  return (
    <button type="button" data-field-code={`${code}.1`} disabled={disabled} onClick={() => void onClick()}>
      <FolderOpen aria-hidden />
      {translateKey(lang, "chooseFolder")}
    </button>
  );
}
