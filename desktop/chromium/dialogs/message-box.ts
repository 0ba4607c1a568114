import type { DesktopWindow } from "../../desktop";
import type { OpenTool } from "../tool-window";
import { MESSAGE_BOX_PAGE } from "./page";

export interface MessageBoxContent {
  title: string;
  message: string;
  detail: string;
  type: "none" | "info" | "question" | "warning" | "error";
  buttons: string[];
  defaultId: number;
  /** The answer of Escape and of the window's own close button. */
  cancelId: number;
  language: string;
}

const WIDTH = 480;
const TEXT_COLUMNS = 46;
const LINE_HEIGHT = 22;
const FRAME_HEIGHT = 132;
const MOST_LINES = 20;

export function messageBoxContent(options: Electron.MessageBoxOptions, language: string): MessageBoxContent {
  const buttons = options.buttons?.length ? options.buttons : ["OK"];
  return {
    title: options.title ?? "",
    message: options.message,
    detail: options.detail ?? "",
    type: options.type ?? "none",
    buttons,
    defaultId: options.defaultId ?? 0,
    cancelId:
      options.cancelId ??
      Math.max(
        0,
        buttons.findIndex((label) => /^(cancel|no)$/i.test(label)),
      ),
    language,
  };
}

/** Shows the box and gives the number of the pressed button. */
export async function askMessageBox(
  openTool: OpenTool,
  content: MessageBoxContent,
  parent?: DesktopWindow,
  signal?: AbortSignal,
): Promise<number> {
  const lines = Math.min(MOST_LINES, countLines(content.message) + countLines(content.detail));
  const tool = await openTool({
    title: content.title,
    width: WIDTH,
    height: FRAME_HEIGHT + lines * LINE_HEIGHT,
    html: MESSAGE_BOX_PAGE,
    ...(parent && { parent }),
    ask: () => content,
  });
  signal?.addEventListener("abort", tool.close);
  const answer = await tool.answer;
  return typeof answer === "number" ? answer : content.cancelId;
}

/** Lines that a text will take at most; the page scrolls what a longer one needs. */
function countLines(text: string): number {
  if (text === "") return 0;
  return text.split("\n").reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / TEXT_COLUMNS)), 0);
}
