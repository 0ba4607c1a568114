/** The folders for data, music, backups and exports. Chosen folders count once they are saved. */
import type {
  MusicSettings1500,
  MusicSettingsChanges,
  MusicSourceId,
  SourceMode,
} from "../../../shared/music";
import {
  type DataFolders,
  type OutputFolderKind,
  type OutputFolders,
  requestPaths1950,
} from "../../shell/base/path-requests";
import { createStore, type Store } from "../../shell/base/store";
import { mergeSourceSettings3000, musicErrorKey1500, requestMusic1500 } from "../request";
import type { ChosenRole } from "./source-rows";

export interface DataPathsState {
  folders: DataFolders | undefined;
  /** With the music folders that the user chose and did not save yet. */
  settings: MusicSettings1500 | undefined;
  /** What the last check found; empty when it no longer fits the folders. */
  availability: Readonly<Record<string, boolean>>;
  busy: boolean;
  /** The key of the text that tells why the last operation failed; empty when it didn't. */
  failure: string;
  saved: boolean;
  /** Folders were chosen or taken away that don't count yet. */
  unsaved: boolean;
}

export interface DataPaths {
  readonly state: Store<DataPathsState>;
  load(): Promise<void>;
  chooseMusic(role: ChosenRole): Promise<void>;
  takeWindowsMusic(): Promise<void>;
  chooseOutput(kind: OutputFolderKind): Promise<void>;
  deselectAdditional(): void;
  switchSource(id: MusicSourceId, enabled: boolean): Promise<void>;
  setMode(mode: SourceMode): Promise<void>;
  /** The library changed its sources by another way. */
  takeSettings(settings: MusicSettings1500): void;
  /** Another shared folder is in use; it needn't wait for what runs. */
  shareChanged(): Promise<void>;
  check(): Promise<void>;
  save(): Promise<void>;
}

const failed = (error: unknown) => ({ failure: musicErrorKey1500(error) });

export function createDataPaths(onMusicChanged: () => void): DataPaths {
  const state = createStore<DataPathsState>({
    folders: undefined,
    settings: undefined,
    availability: {},
    busy: false,
    failure: "",
    saved: false,
    unsaved: false,
  });
  /** Whoever chose a folder and saved it wants its music. */
  let hasNewFolder = false;

  /** One operation at a time; while it runs, others are ignored. */
  async function run(task: () => Promise<Partial<DataPathsState>>): Promise<void> {
    if (state.get().busy) return;
    state.set({ busy: true, failure: "", saved: false });
    state.set({ ...(await task().catch(failed)), busy: false });
  }

  function takeSettings(settings: MusicSettings1500): void {
    state.set({ settings });
    onMusicChanged();
  }

  async function configure(settings: MusicSettingsChanges): Promise<MusicSettings1500> {
    return (await requestMusic1500("configure", { settings })).settings;
  }

  const outputFolders = ({ backup, export: exports }: DataFolders): OutputFolders => ({
    backup,
    export: exports,
  });

  return {
    state,
    takeSettings,

    load: () =>
      run(async () => {
        const [folders, { settings }] = await Promise.all([
          requestPaths1950("status"),
          requestMusic1500("status"),
        ]);
        return { folders, settings };
      }),

    chooseMusic: (role) =>
      run(async () => {
        const answer = await requestMusic1500("selectRoot", { role, defer: true });
        const { settings } = state.get();
        if (!("selected" in answer) || !answer.selected || !settings) return {};
        hasNewFolder = true;
        const chosen = { ...settings, [`${role}Root`]: answer.selected.path };
        return { settings: chosen, availability: {}, unsaved: true };
      }),

    takeWindowsMusic: () =>
      run(async () => {
        takeSettings((await requestMusic1500("useWindowsMusic1980", { role: "primary" })).settings);
        return {};
      }),

    chooseOutput: (kind) =>
      run(async () => {
        const answer = await requestPaths1950("choose", { kind });
        const { folders } = state.get();
        if (!("path" in answer) || !folders) return {};
        return { folders: { ...folders, [kind]: answer.path }, availability: {}, unsaved: true };
      }),

    deselectAdditional() {
      const { settings } = state.get();
      if (!settings) return;
      state.set({ settings: { ...settings, additionalRoot: null }, saved: false, unsaved: true });
    },

    switchSource: (id, enabled) =>
      run(async () => {
        const answered = await configure({ sourceEnabled3000: { [id]: enabled } });
        const { settings } = state.get();
        if (settings) takeSettings(mergeSourceSettings3000(settings, answered));
        return {};
      }),

    async shareChanged() {
      try {
        const answered = (await requestMusic1500("status")).settings;
        const { settings, unsaved } = state.get();
        // Folders that were chosen meanwhile still wait for their save.
        const { primaryRoot, fallbackRoot, additionalRoot } = unsaved && settings ? settings : answered;
        takeSettings({ ...answered, primaryRoot, fallbackRoot, additionalRoot });
      } catch (error) {
        state.set(failed(error));
      }
    },

    setMode: (sourceMode6800) =>
      run(async () => {
        takeSettings(await configure({ sourceMode6800 }));
        return { availability: {} };
      }),

    check: () =>
      run(async () => {
        const { folders, settings } = state.get();
        if (!folders || !settings) return {};
        const { additionalRoot, fallbackRoot, primaryRoot } = settings;
        const [output, music] = await Promise.all([
          requestPaths1950("check", outputFolders(folders)),
          requestMusic1500("checkRoots1950", {
            ...(primaryRoot && { primaryRoot }),
            ...(fallbackRoot && { fallbackRoot }),
            ...(additionalRoot && { additionalRoot }),
          }),
        ]);
        return { availability: { ...output.availability, ...music.availability } };
      }),

    save: () =>
      run(async () => {
        const { folders, settings } = state.get();
        if (!folders || !settings) return {};
        const { additionalRoot, fallbackRoot, primaryRoot } = settings;
        await requestPaths1950("save", outputFolders(folders));
        // The library has no way to do without a main source: one that was never chosen must not spoil the rest.
        takeSettings(
          await configure({
            ...(primaryRoot && { primaryRoot }),
            fallbackRoot: fallbackRoot || null,
            additionalRoot: additionalRoot || null,
          }),
        );
        if (hasNewFolder) requestMusic1500("scan", { deep: false }).catch(() => undefined);
        hasNewFolder = false;
        return { saved: true, unsaved: false };
      }),
  };
}
