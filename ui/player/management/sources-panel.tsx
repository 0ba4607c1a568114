/** The music folders, and how the library is kept up to date with them. */
import { FolderOpen } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { EARLIEST_OLDIES_YEAR, type MusicRoot3000, type MusicSettings1500 } from "../../../shared/music";
import { readAppInfo } from "../../shell/base/bridge";
import { musicSourceLabel } from "../request";
import { MinimumBitrateChoice } from "../screens/bitrate-choice";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "../screens/context";
import { FolderRow } from "../sources/folder-row";
import { PrivateOneDriveSettings2001 } from "../sources/onedrive-share";
import { SourceModeSelect6800 } from "../sources/source-mode";
import { furtherRoots, type SourceRow, sourceRows } from "../sources/source-rows";
import { SourceEnabledSwitch3000 } from "../sources/source-switch";
import { OneDriveListSync } from "./list-sync";
import { type ScanEdits, scanSettingsToSave, shownScanSettings } from "./scan-settings";
import {
  changeMusicSettings,
  checkAllFiles,
  chooseMusicFolder,
  takeChangedShare,
  takeSyncedLists,
} from "./source-actions";

export function SourcesPanel() {
  const page = useMusicPage();
  const settings = usePageState((state) => state.status?.settings);
  const isBlocked = useIsBlocked();
  const { text } = useLabels();
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    const top = panel.current?.getBoundingClientRect().top ?? 0;
    // In a small window it opens below all that can be seen. Elsewhere a page that just opened stays where it begins.
    if (top > innerHeight * 0.75) panel.current?.scrollIntoView({ block: "nearest" });
  }, []);
  if (!settings) return null;
  return (
    <section ref={panel} className="card" aria-label={text("sources")}>
      <h2>{text("sources")}</h2>
      <Folders settings={settings} />
      {settings.sourceMode6800 !== "home" && readAppInfo()?.platform === "windows" && (
        <OneDriveListSync
          lang={page.language()}
          disabled={isBlocked}
          onApplied={() => takeSyncedLists(page)}
        />
      )}
      <ScanSettings settings={settings} />
    </section>
  );
}

function Folders({ settings }: { settings: MusicSettings1500 }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const isBlocked = useIsBlocked();
  const hasMusic = usePageState(({ status }) => status?.stats.totalRecords !== 0);
  const away = usePageState(({ progress }) => progress?.awayRoots);
  const lang = page.language();
  const mode = settings.sourceMode6800;

  function labelOf({ role, root }: SourceRow): string {
    if (mode && role === "additional") return "OneDrive/Klangfach";
    return musicSourceLabel(lang, { role, kind: root?.kind ?? "local" });
  }
  const switchOf = (root: MusicRoot3000 | undefined, label: string) => (
    <SourceEnabledSwitch3000
      lang={lang}
      root={root}
      label={label}
      disabled={isBlocked}
      onChange={(id, enabled) => void changeMusicSettings(page, { sourceEnabled3000: { [id]: enabled } })}
    />
  );

  return (
    <>
      {mode && (
        <SourceModeSelect6800
          mode={mode}
          lang={lang}
          disabled={isBlocked}
          onChange={(sourceMode6800) => void changeMusicSettings(page, { sourceMode6800 })}
        />
      )}
      <ul className="list">
        {sourceRows(settings).map((row) => (
          <FolderRow
            key={row.role}
            label={labelOf(row)}
            place={
              <>
                {row.path ?? text("noSourcePath")}
                {away?.includes(row.role) && (
                  <span className="availability" data-available={false}>
                    {text("sourceAway")}
                  </span>
                )}
              </>
            }
          >
            {switchOf(row.root, labelOf(row))}
            <button
              type="button"
              className={(hasMusic ? away?.[0] : "primary") === row.role ? "primary" : undefined}
              data-field-id1988={3529}
              data-field-key1988={row.role}
              disabled={isBlocked || !row.canChoose}
              onClick={() => void chooseMusicFolder(page, row.role)}
            >
              <FolderOpen aria-hidden />
              {text("chooseFolder")}
            </button>
          </FolderRow>
        ))}
        {furtherRoots(settings).map((root) => (
          <FolderRow
            key={root.id}
            label={musicSourceLabel(lang, root)}
            place={root.path || "OneDrive/Klangfach"}
          >
            {switchOf(root, musicSourceLabel(lang, root))}
          </FolderRow>
        ))}
      </ul>
      {mode !== "home" && (
        <PrivateOneDriveSettings2001
          lang={lang}
          disabled={isBlocked}
          onChanged={() => void takeChangedShare(page)}
        />
      )}
    </>
  );
}

/** Edits stay here until they are saved, so that no answer of the library undoes what is being typed. */
function ScanSettings({ settings }: { settings: MusicSettings1500 }) {
  const page = useMusicPage();
  const { text } = useLabels();
  const isReady = usePageState(({ status }) => status?.ready === true);
  const isBlocked = useIsBlocked();
  const [edits, setEdits] = useState<ScanEdits>({});
  const shown = shownScanSettings(settings, edits);
  const edit = (change: ScanEdits) => setEdits((before) => ({ ...before, ...change }));

  async function save(): Promise<void> {
    await changeMusicSettings(page, scanSettingsToSave(settings, edits), text("sourceSettingsSaved"));
    if (!page.state.get().errorNotice) setEdits({});
  }

  return (
    <form
      className="stack"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        void save();
      }}
    >
      <label className="choice" data-field-id1988={3530}>
        <input
          type="checkbox"
          data-field-id1988={3531}
          checked={shown.autoScan}
          disabled={!isReady}
          onChange={({ target }) => edit({ autoScan: target.checked })}
        />
        {text("autoScan")}
      </label>
      <div className="scan-settings">
        <label className="field" data-field-id1988={3532}>
          {text("scanInterval")}
          <input
            type="number"
            data-field-id1988={3533}
            min={1}
            max={1440}
            value={shown.interval}
            disabled={!isReady}
            onChange={({ target }) => edit({ interval: target.value })}
          />
        </label>
        <label className="field" data-field-id1988={3534}>
          {text("oldiesUntil")}
          <input
            type="number"
            data-field-id1988={3535}
            min={EARLIEST_OLDIES_YEAR}
            max={new Date().getFullYear()}
            value={shown.oldiesYear}
            disabled={!isReady}
            onChange={({ target }) => edit({ oldiesYear: target.value })}
          />
        </label>
        <MinimumBitrateChoice
          value={shown.minimumBitrate}
          onChange={(minimumBitrate) => edit({ minimumBitrate })}
        />
      </div>
      <div className="row">
        <button type="submit" data-field-id1988={3536} disabled={isBlocked}>
          {text("save")}
        </button>
        <button
          type="button"
          data-field-id1988={3537}
          disabled={isBlocked}
          onClick={({ currentTarget }) => {
            // How far it is stands above the sources.
            currentTarget
              .closest(".music-page")
              ?.querySelector(".scan-line")
              ?.scrollIntoView({ block: "center" });
            void checkAllFiles(page);
          }}
        >
          {text("deepScan")}
        </button>
      </div>
    </form>
  );
}
