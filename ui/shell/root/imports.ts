/** Brings the media of a picked file into the collection: first as a preview, then in one guarded step. */
import type { OpenFile, OpenImportFile } from "../../../exchange/documents/import/open-file";
import type { ImportDecisions, PlannedSource } from "../../../exchange/documents/import/plan";
import { preparePlan } from "../../../exchange/documents/import/plan";
import { readAppInfo } from "../base/bridge";
import type { PickedFile } from "../base/file-transfer";
import { createStore, type Store } from "../base/store";
import { applyImportPlan, type ImportContext, readImportContext } from "../store/import";
import type { PageStore } from "../store/page-store";
import { isEditRunning } from "./edits";
import type { Root } from "./types";

export interface ImportState {
  /** While a file is opened: how much of the work is done, from 0 to 1. */
  progress: number | undefined;
  preview: ImportPreviewState | undefined;
}

export interface ImportPreviewState {
  /** The collection that the plan is made for. */
  context: ImportContext;
  file: OpenFile;
}

export interface Imports {
  readonly state: Store<ImportState>;
  /** Whether an import may begin: nothing is edited that it could meet. */
  importMayStart(): boolean;
  pickImportFile(): Promise<void>;
  /** Gives the file up that is being opened. */
  stopOpening(): void;
  applyImport(source: PlannedSource, decisions: ImportDecisions): Promise<void>;
  closePreview(): void;
}

export interface ImportsOptions {
  store: PageStore;
  pickFileContent(): Promise<PickedFile>;
  openImportFile: OpenImportFile;
}

/** How much of the work is the reading; the rest compares with the collection. */
const READING = 0.6;

export function createImports(
  root: Root,
  { store, pickFileContent, openImportFile }: ImportsOptions,
): Imports {
  const state = createStore<ImportState>({ progress: undefined, preview: undefined });
  let opening: AbortController | undefined;
  const preferences = () => root.state.get().preferences;

  function importMayStart(): boolean {
    const { panelBusy, confirmation } = root.state.get();
    return !isEditRunning(root) && !panelBusy && !confirmation && !root.voice.pendingVoiceCancel();
  }

  async function openFile(): Promise<void> {
    const picked = await pickFileContent();
    opening = new AbortController();
    const { signal } = opening;
    const advance = (progress: number) => {
      if (signal.aborted) throw new Error("aborted");
      state.set({ progress });
    };
    advance(0);
    const file = await openImportFile(picked, signal, (share) => state.set({ progress: share * READING }));
    try {
      const context = await readImportContext(store, preferences());
      await preparePlan(context.items, file.source, (share) => advance(READING + share * (1 - READING)));
      advance(1);
      if (!importMayStart()) throw new Error("Bitte zuerst die laufende Bearbeitung beenden.");
      state.set({ preview: { context, file } });
    } catch (error) {
      file.close();
      throw error;
    }
  }

  function closePreview(): void {
    state.get().preview?.file.close();
    state.set({ preview: undefined });
  }

  return {
    state,
    importMayStart,

    async pickImportFile() {
      if (!importMayStart() || state.get().preview) return;
      await root.runBusyOperation(openFile);
      state.set({ progress: undefined });
    },

    stopOpening: () => opening?.abort(),

    async applyImport(source, decisions) {
      const { preview } = state.get();
      if (!preview || !importMayStart()) return;
      await root.runBusyOperation(async () => {
        const { items } = await applyImportPlan(preview.context, source, decisions, {
          store,
          preferences,
          isEditIdle: importMayStart,
          saveBackup: (text, time) => root.exportTextFile(backupName(time), text, "application/json"),
        });
        closePreview();
        root.state.set({ page: "collection" });
        window.scrollTo(0, 0);
        await root.takeOverCollection(items).then(
          () =>
            root.showNotice(
              root.translateText("Import übernommen. Deine Einstellungen bleiben unverändert."),
            ),
          () =>
            root.showNotice(
              root.translateText(
                "Nach dem Speichern wurde die Anzeige nicht vollständig aktualisiert. Der Import bleibt gespeichert; bitte Sammlung neu öffnen.",
              ),
            ),
        );
      });
    },

    closePreview,
  };
}

function backupName(time: Date): string {
  const stamp = time.toISOString().replace(/[:.]/g, "-");
  return `DIZ-Pro-${readAppInfo()?.version ?? ""}-Schutzsicherung-vor-Import-${stamp}.json`;
}
