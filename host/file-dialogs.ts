/** The dialogs in which the user picks files and folders. Only one of them is open at a time, whoever asks. */
import { stat } from "node:fs/promises";
import { basename, extname, join, parse } from "node:path";
import type { DesktopDialog, DesktopWindow } from "../desktop/desktop";
import type { BridgeEvents, EmitEvent } from "../shared/bridge";
import {
  ABORTED,
  CodedError,
  errorCode,
  errorMessage,
  FILE_NOT_READ,
  FILE_TOO_LARGE,
} from "../shared/errors";
import { isFormerCollection } from "../shared/former-collection";
import type { Language } from "../shared/languages";
import { type FileIdentity, fileIdentity, sameIdentity, saveChosenFile } from "./files/atomic-write";
import { readBlocksBounded, readFileBounded } from "./files/read-bounded";
import { decodeText, encodeBase64, encodeText } from "./files/text-bytes";
import { binaryBlocks, MAX_BINARY_FILE_BYTES, MAX_TEXT_FILE_BYTES, safeFilename } from "./payloads";
import { savingAdvice, tr } from "./texts";

type FileContent = Uint8Array | Uint8Array[];

interface FileDialogOptions {
  dialog: DesktopDialog;
  parent: () => DesktopWindow;
  language: () => Language;
  emit: EmitEvent;
  /** The folder in which a file of this name is offered to be saved. */
  outputFolder: (name?: string) => string;
}

export interface FileDialogs {
  exportText(name: unknown, content: unknown): Promise<void>;
  exportBytes(name: unknown, base64: unknown): Promise<void>;
  importFile(): Promise<void>;
  pickIndex1990(): Promise<{ file: string; root?: string } | undefined>;
  pickFolder(role: string): Promise<string | undefined>;
  pickCloudFolder(): Promise<string | undefined>;
  pickOutputFolder(kind: "backup" | "export"): Promise<string | undefined>;
}

export function createFileDialogs({
  dialog,
  parent,
  language,
  emit,
  outputFolder,
}: FileDialogOptions): FileDialogs {
  let fileDialogBusy = false;
  let lastRead: ReadFile | undefined;

  async function alone<Result>(busy: Error, work: () => Promise<Result>): Promise<Result> {
    if (fileDialogBusy) throw busy;
    fileDialogBusy = true;
    try {
      return await work();
    } finally {
      fileDialogBusy = false;
    }
  }

  async function pick(options: Electron.OpenDialogOptions): Promise<string | undefined> {
    const { canceled, filePaths } = await dialog.showOpenDialog(parent(), options);
    return canceled ? undefined : filePaths[0];
  }

  /** Gives the name under which the content was saved. */
  async function save(suggestedName: unknown, content: FileContent): Promise<string> {
    const name = safeFilename(suggestedName, "Klangfach.json");
    const isFormer = isFormerCollection(name);
    const { canceled, filePath } = await dialog.showSaveDialog(parent(), {
      title: `Klangfach – ${tr(isFormer ? "Bisherigen Bestand sichern" : "Datei speichern", language())}`,
      defaultPath: join(outputFolder(name), name),
      ...typeOf(name),
      properties: ["createDirectory", "showOverwriteConfirmation"],
    });
    if (canceled || !filePath) throw new Error(ABORTED);
    const isLastRead = isSameFile(lastRead, filePath);
    // In the midst of something else people may take the question for one about the file that they have just chosen.
    // On a new computer they may take the button that makes a backup for the one that brings theirs back.
    if (isLastRead || isFormer || (isCollection(name) && (await holdsMore(filePath, content)))) {
      await keepBeside(filePath);
    }
    await saveChosenFile(filePath, content);
    if (isLastRead) lastRead = undefined;
    return basename(filePath);
  }

  async function exportFile(name: unknown, content: () => FileContent | Promise<FileContent>): Promise<void> {
    try {
      const saved = await alone(new Error(EXPORT_BUSY), async () => save(name, await content()));
      emit("kf-export", { success: true, name: saved });
    } catch (error) {
      const answer = knownMessage(error, [ABORTED, EXPORT_BUSY]) ?? "Datei nicht gespeichert";
      const advice = savingAdvice(error, language());
      emit("kf-export", { success: false, error: answer, ...(advice && { advice }) });
    }
  }

  async function read(): Promise<BridgeEvents["kf-import"]> {
    const path = await pick({
      title: `Klangfach – ${tr("Datei öffnen", language())}`,
      properties: ["openFile"],
      filters: [
        { name: tr("Klangfach-Dateien", language()), extensions: ["json", "csv", "tsv", "xlsx", "txt"] },
        { name: tr("Alle Dateien", language()), extensions: ["*"] },
      ],
    });
    if (!path) throw new Error(ABORTED);
    lastRead = { path, identity: fileIdentity(path) };
    const name = basename(path);
    if (name.toLowerCase().endsWith(".xlsx")) {
      const bytes = await readFileBounded(path, MAX_BINARY_FILE_BYTES);
      return { name, content: "", base64: await encodeBase64(bytes) };
    }
    return { name, content: await decodeText(readBlocksBounded(path, MAX_TEXT_FILE_BYTES)) };
  }

  return {
    exportText: (name, content) => exportFile(name, () => encodeText(content, MAX_TEXT_FILE_BYTES)),
    exportBytes: (name, base64) => exportFile(name, () => binaryBlocks(base64)),

    async importFile() {
      try {
        emit("kf-import", await alone(new Error(IMPORT_BUSY), read));
      } catch (error) {
        const message = knownMessage(error, [ABORTED, IMPORT_BUSY, FILE_TOO_LARGE]) ?? FILE_NOT_READ;
        emit("kf-import-error", { message });
      }
    },

    pickIndex1990: () =>
      alone(new CodedError("busy", IMPORT_BUSY), async () => {
        const file = await pick({
          title: "Musikindex auswählen",
          properties: ["openFile"],
          filters: [{ name: "Musikindex (.csv, .zip, .jsonl.gz)", extensions: ["csv", "zip", "gz"] }],
        });
        if (!file) return undefined;
        const root = await pick({
          title: "Musikordner dieses Indexes auswählen (Abbrechen übernimmt nur den Katalog)",
          properties: ["openDirectory"],
        });
        return { file, root };
      }),

    pickFolder: (role) =>
      alone(folderBusy(), () => {
        const text = role === "fallback" ? "Ersatz-Musikordner auswählen" : "Musikordner auswählen";
        const prefix = role === "listSync" ? "DIZ – OneDrive" : "DIZ Pro";
        return pick({ title: `${prefix} – ${tr(text, language())}`, properties: ["openDirectory"] });
      }),

    pickCloudFolder: () =>
      alone(folderBusy(), () =>
        pick({
          title: "DI-Z – OneDrive-Datenordner auswählen",
          properties: ["openDirectory", "createDirectory"],
        }),
      ),

    pickOutputFolder: () =>
      alone(new Error("busy"), () =>
        pick({
          title: `DIZ – ${tr("Ordner wählen", language())}`,
          properties: ["openDirectory", "createDirectory"],
        }),
      ),
  };
}

const EXPORT_BUSY = "Dateiausgabe läuft bereits";
const IMPORT_BUSY = "Dateiauswahl läuft bereits";

interface ReadFile {
  readonly path: string;
  readonly identity: FileIdentity | undefined;
}

/** Windows may give one file under several paths, and a cloud folder another file under the same one. */
function isSameFile(read: ReadFile | undefined, path: string): boolean {
  return read !== undefined && (read.path === path || sameIdentity(read.identity, fileIdentity(path)));
}

/** A backup, or what goes to the phone. */
const isCollection = (name: string) => /sicherung|austausch/i.test(name);

async function holdsMore(path: string, content: FileContent): Promise<boolean> {
  const { size } = await stat(path).catch(() => ({ size: 0 }));
  return size > [content].flat().reduce((bytes, block) => bytes + block.length, 0);
}

/** What is about to be replaced stays under another name. */
async function keepBeside(path: string): Promise<void> {
  const { dir, ext, name } = parse(path);
  const time = new Date().toISOString().replaceAll(/[:.]/g, "-");
  await saveChosenFile(
    join(dir, `${name} ${time}${ext}`),
    readBlocksBounded(path, Number.MAX_SAFE_INTEGER),
  ).catch((error) => {
    if (errorCode(error) !== "ENOENT") throw error;
  });
}

/** Without a type Windows adds no ending to a name of one's own, and nothing opens such a file any more. */
function typeOf(name: string): Pick<Electron.SaveDialogOptions, "filters"> {
  const ending = extname(name).slice(1);
  return ending ? { filters: [{ name: ending.toUpperCase(), extensions: [ending] }] } : {};
}

function folderBusy(): CodedError {
  return new CodedError("busy", "File dialog busy");
}

/** The failure's message when it is one that the page knows. */
function knownMessage(error: unknown, known: readonly string[]): string | undefined {
  return known.find((message) => message === errorMessage(error));
}
