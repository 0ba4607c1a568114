/** Brings the media of a picked file into the collection: first as a preview, then in one guarded step. */

import {
  type ImportDecision,
  type ImportDecisions,
  type ImportPlanRow,
  noDecisions,
  preparePlan,
} from "../../../documents/import/decide/plan";
import type { PickedFile } from "../../../documents/picked-file";
import { ABORTED, errorMessage, FILE_NOT_READ, isAborted } from "../../../shared/errors";
import { BEFORE_IMPORT } from "../../../shared/former-collection";
import type { LongText } from "../../../shared/long-text";
import { readAppInfo } from "../base/bridge";
import type { OpenFile, OpenImportFile } from "../base/import-file";
import type { OpenedSource } from "../base/import-messages";
import { createStore, type Store } from "../base/store";
import { applyImportPlan, type ImportContext, readImportContext } from "../store/import";
import type { PageStore } from "../store/page-store";
import { COLLECTION_CHANGED, PREVIEW_RENEWED } from "../store/stored-collection";
import { isEditRunning } from "./edits";
import { importHelp } from "./import-help";
import type { Root } from "./types";

interface ImportState {
  opening: OpeningState | undefined;
  preview: ImportPreviewState | undefined;
}

/** A file is being chosen, fetched or read. */
interface OpeningState {
  /** How much of the reading is done, from 0 to 1; absent until all of the file is here. */
  progress?: number;
}

export interface ImportPreviewState {
  /** The collection that the plan is made for. */
  context: ImportContext;
  file: OpenFile;
  /** The text of a backup, which can also come back whole. */
  backup: LongText | undefined;
  /** What the file says, or one of its tables read with other columns. */
  source: OpenedSource;
  /** An afternoon's work, perhaps. */
  decisions: ImportDecisions;
}

export interface Imports {
  readonly state: Store<ImportState>;
  /** Whether an import may begin: nothing is edited that it could meet. */
  importMayStart(): boolean;
  pickImportFile(): Promise<void>;
  /** Gives the file up that is being opened. */
  stopOpening(): void;
  /** Shows another reading of the open file, about which nothing is decided yet. */
  showSource(source: OpenedSource): void;
  /** Lays a change over what was decided about an entry, or takes the decision back. */
  decide(row: ImportPlanRow, change: Partial<ImportDecision> | undefined): void;
  applyImport(): Promise<void>;
  closePreview(): void;
}

export interface ImportsOptions {
  store: PageStore;
  pickFileContent(): Promise<PickedFile>;
  openImportFile: OpenImportFile;
}

/** How much of the work is the reading; the rest compares with the collection. */
const READING = 0.6;
const TEXT_NOT_READ =
  "Datei nicht gelesen. Ist es eine Texttabelle, speichere sie als „CSV UTF-8“ und wähle sie noch einmal.";

export function createImports(
  root: Root,
  { store, pickFileContent, openImportFile }: ImportsOptions,
): Imports {
  const state = createStore<ImportState>({ opening: undefined, preview: undefined });
  let opening: AbortController | undefined;
  const preferences = () => root.state.get().preferences;

  function importMayStart(): boolean {
    const { panelBusy, confirmation } = root.state.get();
    return !isEditRunning(root) && !panelBusy && !confirmation && !root.voice.pendingVoiceCancel();
  }

  async function openFile(): Promise<void> {
    opening = new AbortController();
    const { signal } = opening;
    state.set({ opening: {} });
    const picked = await pickFile(signal);
    const advance = (progress: number) => {
      if (signal.aborted) throw new Error(ABORTED);
      state.set({ opening: { progress } });
    };
    advance(0);
    const file = await openImportFile(picked, signal, (share) =>
      state.set({ opening: { progress: share * READING } }),
    ).catch((error: unknown) => {
      if (isAborted(error)) throw error;
      const message = errorMessage(error);
      throw new Error([message, ...importHelp(picked.name, message)].join("\n"));
    });
    try {
      const context = await readImportContext(store, preferences());
      await preparePlan(context.items, file.source, (share) => advance(READING + share * (1 - READING)));
      advance(1);
      if (!importMayStart()) throw new Error("Bitte zuerst die laufende Bearbeitung beenden.");
      const { source } = file;
      const backup = source.isBackup ? picked.content : undefined;
      state.set({ preview: { context, file, backup, source, decisions: noDecisions } });
    } catch (error) {
      file.close();
      throw error;
    }
  }

  /** A large file is long on its way here. Who stops that drops what still arrives. */
  async function pickFile(signal: AbortSignal): Promise<PickedFile> {
    const stopped = new Promise<never>((_, reject) => {
      signal.addEventListener("abort", () => reject(new Error(ABORTED)));
    });
    try {
      return await Promise.race([pickFileContent(), stopped]);
    } catch (error) {
      throw errorMessage(error) === FILE_NOT_READ ? new Error(TEXT_NOT_READ) : error;
    }
  }

  /** Another theme is enough to make a plan outdated, and no reason to decide everything again. */
  async function renewContext(preview: ImportPreviewState): Promise<never> {
    const context = await readImportContext(store, preferences());
    await preparePlan(context.items, preview.source);
    state.set({ preview: { ...preview, context } });
    throw new Error(PREVIEW_RENEWED);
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
      await root.runBusyOperation(() => openFile().finally(() => state.set({ opening: undefined })));
    },

    stopOpening: () => opening?.abort(),

    showSource(source) {
      const { preview } = state.get();
      if (preview) state.set({ preview: { ...preview, source, decisions: noDecisions } });
    },

    decide({ candidate: { key }, targetId }, change) {
      const { preview } = state.get();
      if (!preview) return;
      const decisions = new Map(preview.decisions);
      if (change) decisions.set(key, changed(decisions.get(key), change, targetId));
      else decisions.delete(key);
      state.set({ preview: { ...preview, decisions } });
    },

    async applyImport() {
      const { preview } = state.get();
      if (!preview || !importMayStart()) return;
      await root.runBusyOperation(async () => {
        const { items } = await applyImportPlan(preview.context, preview.source, preview.decisions, {
          store,
          preferences,
          isEditIdle: importMayStart,
          saveBackup: (text, time) => root.exportTextFile(backupName(time), text, "application/json"),
        }).catch(async (error: unknown) => {
          if (errorMessage(error) === COLLECTION_CHANGED) await renewContext(preview);
          throw error;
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

function changed(
  current: ImportDecision | undefined,
  change: Partial<ImportDecision>,
  targetId: string | undefined,
): ImportDecision {
  if (change.action === "update") {
    return { action: "update", targetId: current?.targetId ?? targetId ?? "" };
  }
  const album = change.album && { ...current?.album, ...change.album };
  return { action: "skip", ...current, ...change, ...(album && { album }) };
}

function backupName(time: Date): string {
  const stamp = time.toISOString().replace(/[:.]/g, "-");
  return `DIZ-Pro-${readAppInfo()?.version ?? ""}-${BEFORE_IMPORT}-${stamp}.json`;
}
