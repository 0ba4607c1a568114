import { homedir } from "node:os";
import { basename, dirname, isAbsolute, join } from "node:path";
import { errorMessage } from "../../../shared/errors";
import { type Language, reduceLanguage } from "../../../shared/languages";
import type { DesktopDialog, DesktopWindow } from "../../desktop";
import { systemLocale } from "../locale";
import type { OpenTool } from "../tool-window";
import { askForPath } from "./file-dialog";
import { askMessageBox, messageBoxContent } from "./message-box";
import { createPlaces, type Purpose } from "./places";

export type ShownDialog =
  | { kind: "error"; options: { title: string; content: string } }
  | { kind: "message"; options: Electron.MessageBoxOptions }
  | { kind: "open"; options: Electron.OpenDialogOptions }
  | { kind: "save"; options: Electron.SaveDialogOptions };

interface DialogsOptions {
  /** Absent where nobody could see a window: then every question counts as cancelled. */
  openTool?: OpenTool;
  /**
   * Stands in for the person in tests: hears of each dialog and gives what Electron's own would. An error box
   * is only reported, its answer counts for nothing.
   */
  scripted?: (dialog: ShownDialog) => Promise<unknown>;
  language?: Language;
  placesFile?: string;
}

export function createDialogs({
  openTool,
  scripted,
  language = reduceLanguage(systemLocale()) ?? "en",
  placesFile = join(homedir(), ".local", "state", "klangfach", "dialog-places.json"),
}: DialogsOptions): DesktopDialog {
  const places = createPlaces(placesFile);

  async function pickPath(
    purpose: Purpose,
    options: Electron.OpenDialogOptions | Electron.SaveDialogOptions,
    parent: DesktopWindow,
  ): Promise<string | undefined> {
    if (!openTool) return undefined;
    const properties: readonly string[] = options.properties ?? [];
    const start = options.defaultPath ?? "";
    const path = await askForPath(
      openTool,
      {
        purpose,
        title: options.title ?? "",
        folder: isAbsolute(start) ? dirname(start) : places.get(purpose),
        name: basename(start),
        buttonLabel: options.buttonLabel ?? "",
        filters: options.filters ?? [],
        hidden: properties.includes("showHiddenFiles"),
        mayCreateFolder: properties.includes("createDirectory"),
        asksBeforeReplacing: properties.includes("showOverwriteConfirmation"),
        language,
      },
      parent,
    );
    if (path !== undefined) places.set(purpose, purpose === "folder" ? path : dirname(path));
    return path;
  }

  return {
    showErrorBox(title, content) {
      if (scripted) {
        void scripted({ kind: "error", options: { title, content } });
        return;
      }
      const write = (reason?: unknown) =>
        console.error([title, content, errorMessage(reason)].filter(Boolean).join("\n"));
      if (!openTool) {
        write();
        return;
      }
      const box = messageBoxContent({ type: "error", title, message: title, detail: content }, language);
      askMessageBox(openTool, box).catch(write);
    },
    async showMessageBox(parent, options) {
      const box = messageBoxContent(options, language);
      if (scripted) {
        const { signal, ...shown } = options;
        const closed = new Promise((resolve) => {
          signal?.addEventListener("abort", () => resolve({ response: box.cancelId }));
        });
        const answer = await Promise.race([scripted({ kind: "message", options: shown }), closed]);
        return answer as { response: number };
      }
      return {
        response: openTool ? await askMessageBox(openTool, box, parent, options.signal) : box.cancelId,
      };
    },
    async showOpenDialog(parent, options) {
      if (scripted) {
        return (await scripted({ kind: "open", options })) as { canceled: boolean; filePaths: string[] };
      }
      const purpose = options.properties?.includes("openDirectory") ? "folder" : "open";
      const path = await pickPath(purpose, options, parent);
      return path === undefined ? { canceled: true, filePaths: [] } : { canceled: false, filePaths: [path] };
    },
    async showSaveDialog(parent, options) {
      if (scripted) {
        return (await scripted({ kind: "save", options })) as { canceled: boolean; filePath: string };
      }
      const path = await pickPath("save", options, parent);
      return path === undefined ? { canceled: true, filePath: "" } : { canceled: false, filePath: path };
    },
  };
}
