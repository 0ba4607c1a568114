/** What pages say to their desktop: each page by its own key, and in the order in which it spoke. */
import { randomUUID } from "node:crypto";
import type { AnswerRequest } from "./page-server";

export type PageMessage =
  | { kind: "send" | "call"; channel: string; args: unknown[] }
  | { kind: "open"; url: string; frameName: string }
  | { kind: "navigate"; url: string }
  | { kind: "key"; key: string; isAutoRepeat: boolean }
  | { kind: "focus"; focused: boolean }
  | { kind: "title"; title: string };

/** What a page is told when it starts. */
export interface PageSettings {
  key: string;
  /** Begins the names of the events in which the page's two worlds hand values over. */
  crossing: string;
  /** Where questions that wait for their answer go, and texts that are too long for other ways. */
  messages: string;
}

interface Envelope {
  key: string;
  url: string;
  number: number;
  messages: PageMessage[];
}

export type TakeMessage = (message: PageMessage, pageAddress: string) => unknown;

export interface PageMessages {
  /** Gives a new page its key. */
  register(take: TakeMessage): string;
  forget(key: string): void;
  /** Gives the answer to the last message. */
  receive(text: string): Promise<unknown>;
  /** The address where a page fetches this text, once. */
  offer(text: string): string;
  /** Answers requests for the layer's own addresses; nothing for all others. */
  answer: (request: Request) => ReturnType<AnswerRequest> | undefined;
}

const FOLDER = "/.desktop/";
export const MESSAGES_PATH = `${FOLDER}messages`;

export function createPageMessages(): PageMessages {
  const pages = new Map<string, { take: TakeMessage; next: number; early: Map<number, () => void> }>();
  const offered = new Map<string, string>();

  /** Two roads lead here, and a later message may be the faster one. */
  async function receive(text: string): Promise<unknown> {
    const { key, url, number, messages } = JSON.parse(text) as Envelope;
    const page = pages.get(key);
    if (!page) throw new Error("Unknown page");
    // A page that was loaded anew counts anew.
    if (number === 0) page.next = 0;
    if (number > page.next) await new Promise<void>((resolve) => page.early.set(number, resolve));
    try {
      return messages.map((message) => page.take(message, url)).at(-1);
    } finally {
      page.next = number + 1;
      page.early.get(page.next)?.();
      page.early.delete(page.next);
    }
  }

  return {
    register(take) {
      const key = randomUUID();
      pages.set(key, { take, next: 0, early: new Map() });
      return key;
    },
    forget: (key) => pages.delete(key),
    receive,
    offer(text) {
      const path = `${FOLDER}${randomUUID()}`;
      offered.set(path, text);
      return path;
    },
    answer(request) {
      const { pathname } = new URL(request.url);
      if (!pathname.startsWith(FOLDER)) return undefined;
      const text = offered.get(pathname);
      offered.delete(pathname);
      if (text !== undefined) return new Response(text);
      if (pathname !== MESSAGES_PATH) return new Response(null, { status: 404 });
      return request.text().then(async (body) => Response.json({ value: (await receive(body)) ?? null }));
    },
  };
}
