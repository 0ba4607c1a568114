/**
 * A small window of the desktop layer itself (message boxes, file dialogs), apart from the program's own
 * pages: it stays usable while one of them hangs or has crashed.
 */
import type { DesktopWindow } from "../desktop";

export interface ToolWindowOptions {
  title: string;
  /** Size of the page's area in pixels. */
  width: number;
  height: number;
  /** The whole page, self-contained: styles and script inline, nothing to load. */
  html: string;
  /**
   * The window that this one belongs to: this one opens over it, keeps input from it and goes when it goes.
   * A window without one is an error that must be read: the program's end waits until it is closed.
   */
  parent?: DesktopWindow;
  /** Answers the page's questions; an error reaches the page as a rejected promise. */
  ask?(question: unknown): unknown;
}

export interface ToolWindow {
  /** What the page answered before its window closed; undefined when it was closed without an answer. */
  readonly answer: Promise<unknown>;
  close(): void;
}

export type OpenTool = (options: ToolWindowOptions) => Promise<ToolWindow>;

/** What such a page finds in its global object before its script runs. Values pass as JSON. */
export interface ToolWindowGlobals {
  toolAsk(question: unknown): Promise<unknown>;
  /** Gives the answer and closes the window. */
  toolAnswer(value: unknown): void;
}
