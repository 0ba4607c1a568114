/** What stands behind the page of the open, save and folder dialogs: every look at the disk and every decision. */
import { mkdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, isAbsolute, join, resolve } from "node:path";
import { errorCode } from "../../../shared/errors";
import type { Language } from "../../../shared/languages";
import type { DesktopWindow } from "../../desktop";
import type { OpenTool } from "../tool-window";
import { type FolderEntry, listFolder, matchesExtension, nearestFolder } from "./folder-list";
import { FILE_DIALOG_PAGE } from "./page";
import { type DialogTexts, dialogTexts } from "./texts";

interface FileDialogOptions {
  purpose: "open" | "folder" | "save";
  title: string;
  /** Where the dialog begins: a folder, and the name of a file or of a folder to go into, or none. */
  folder: string;
  name: string;
  buttonLabel: string;
  filters: readonly Electron.FileFilter[];
  hidden: boolean;
  mayCreateFolder: boolean;
  asksBeforeReplacing: boolean;
  language: Language;
}

/** What the page asks. Texts are as typed or as listed; `folder` is the one that the page shows. */
type FileDialogQuestion =
  | { ask: "start" }
  | { ask: "go"; folder: string; text: string; filter: number }
  | { ask: "create"; folder: string; text: string; filter: number }
  | { ask: "save"; folder: string; text: string; filter: number; replace: boolean };

interface FolderView {
  folder: string;
  entries: FolderEntry[];
  /** The entry to mark: the folder that one comes from or has just made. */
  marked?: string;
}

/** A folder to show, the dialog's result, a name that needs a yes before it is replaced, or what went wrong. */
export type FileDialogReply =
  { view: FolderView } | { result: string } | { replaces: string } | { fault: string };

export interface FileDialogStart {
  purpose: FileDialogOptions["purpose"];
  title: string;
  language: string;
  texts: DialogTexts;
  name: string;
  buttonLabel: string;
  filters: string[];
  mayCreateFolder: boolean;
  view: FolderView;
}

/** Shows the dialog and gives the chosen path; undefined when it was cancelled. */
export async function askForPath(
  openTool: OpenTool,
  options: FileDialogOptions,
  parent: DesktopWindow,
): Promise<string | undefined> {
  const tool = await openTool({
    title: options.title,
    width: 760,
    height: 560,
    html: FILE_DIALOG_PAGE,
    parent,
    ask: (question) => answerFileDialog(options, question as FileDialogQuestion),
  });
  const answer = await tool.answer;
  return typeof answer === "string" ? answer : undefined;
}

async function answerFileDialog(
  options: FileDialogOptions,
  question: FileDialogQuestion,
): Promise<FileDialogStart | FileDialogReply> {
  const texts = dialogTexts(options.language);
  if (question.ask === "start") return startDialog(options, texts);

  const path = typedPath(question.folder, question.text);
  const fault = (text: keyof DialogTexts) => ({
    fault: texts[text].replace("{name}", () => basename(path) || path),
  });
  try {
    if (question.ask === "create") {
      await mkdir(path);
      return { view: await view(options, dirname(path), question.filter, basename(path)) };
    }
    const status = await stat(path).catch((error) => {
      if (errorCode(error) === "ENOENT" || errorCode(error) === "ENOTDIR") return undefined;
      throw error;
    });
    if (status?.isDirectory()) {
      const marked = dirname(question.folder) === path ? basename(question.folder) : undefined;
      return { view: await view(options, path, question.filter, marked) };
    }
    if (question.ask === "save") return await savePlace(options, path, question, fault);
    if (status === undefined) return fault("Das gibt es nicht: {name}");
    return options.purpose === "open" && status.isFile()
      ? { result: path }
      : fault("Das lässt sich nicht öffnen: {name}");
  } catch (error) {
    if (question.ask !== "create") return fault("Das lässt sich nicht öffnen: {name}");
    return fault(
      errorCode(error) === "EEXIST"
        ? "Diesen Namen gibt es schon: {name}"
        : "Der Ordner konnte nicht angelegt werden.",
    );
  }
}

async function startDialog(options: FileDialogOptions, texts: DialogTexts): Promise<FileDialogStart> {
  const { purpose, title, language, buttonLabel, filters, mayCreateFolder } = options;
  const ownLabel = { open: texts.Öffnen, folder: texts["Ordner wählen"], save: texts.Speichern }[purpose];
  const suggested = join(options.folder, options.name);
  const folder = await nearestFolder(suggested);
  const name = folder === suggested ? "" : options.name;
  const begin = await view(options, folder, 0, purpose === "save" ? undefined : name).catch(() =>
    view(options, homedir(), 0),
  );
  return {
    purpose,
    title,
    language,
    texts,
    name,
    buttonLabel: buttonLabel || ownLabel,
    filters: filters.map((filter) => filter.name),
    mayCreateFolder,
    view: begin,
  };
}

async function view(
  options: FileDialogOptions,
  folder: string,
  filter: number,
  marked?: string,
): Promise<FolderView> {
  const entries = await listFolder(folder, {
    language: options.language,
    extensions: options.filters[filter]?.extensions ?? [],
    foldersOnly: options.purpose === "folder",
    hidden: options.hidden,
  });
  return { folder, entries, ...(marked && { marked }) };
}

async function savePlace(
  options: FileDialogOptions,
  path: string,
  question: { filter: number; replace: boolean },
  fault: (text: keyof DialogTexts) => FileDialogReply,
): Promise<FileDialogReply> {
  const extensions = options.filters[question.filter]?.extensions ?? [];
  const file = matchesExtension(path, extensions) ? path : `${path}.${extensions[0]}`;
  const folder = await stat(dirname(file)).catch(() => undefined);
  if (!folder?.isDirectory()) return fault("Das gibt es nicht: {name}");
  const present = await stat(file).catch(() => undefined);
  if (present?.isDirectory()) return fault("Diesen Namen gibt es schon: {name}");
  if (present && options.asksBeforeReplacing && !question.replace) return { replaces: basename(file) };
  return { result: file };
}

function typedPath(folder: string, text: string): string {
  if (text === "~" || text.startsWith("~/")) return join(homedir(), text.slice(1));
  return isAbsolute(text) ? text : resolve(folder, text);
}
