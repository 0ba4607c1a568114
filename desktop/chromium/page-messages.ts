/** What pages say to their desktop: each page by its own key, and in the order in which it spoke. */
import { randomUUID } from "node:crypto";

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
  /** Where questions that wait for their answer go. */
  messages: string;
  partLength: number;
  /** Begins the addresses of pages that have nothing to say. */
  emptyPage: string;
}

/**
 * Longer texts of a page travel in parts: the DevTools protocol takes no message over 100 MB, and the page must be able
 * to draw meanwhile.
 */
export const PART_LENGTH = 250_000;

/** The first line of what a page says. Behind it follow its messages, or a part of a text that they name. */
interface Envelope {
  key: string;
  /** When the document began: a page that was loaded anew counts anew, and its former self may still be heard. */
  since: number;
  url: string;
  number: number;
  text?: string;
}

interface Speaker {
  next: number;
  early: Map<number, () => void>;
  texts: Map<string, string[]>;
}

type TakeMessage = (message: PageMessage, pageAddress: string) => unknown;

export interface PageMessages {
  /** Gives a new page its key. */
  register(take: TakeMessage): string;
  forget(key: string): void;
  /** Gives the answer to the last message. */
  receive(text: string): Promise<unknown>;
  /** The address where a page fetches this text, once. */
  offer(text: string): string;
  /** Whoever hasn't fetched the text by now won't do so. */
  withdraw(address: string): void;
  /** Answers requests for the layer's own addresses; nothing for all others. */
  answer(request: Request): Response | undefined;
}

const FOLDER = "/.desktop/";
export const MESSAGES_PATH = `${FOLDER}messages`;

export function createPageMessages(): PageMessages {
  const offered = new Map<string, string>();
  const pages = new Map<string, { take: TakeMessage; speakers: Map<number, Speaker> }>();

  /** Two roads lead here, and a later message may be the faster one. */
  async function receive(message: string): Promise<unknown> {
    const start = message.indexOf("\n");
    const { key, since, url, number, text } = JSON.parse(message.slice(0, start)) as Envelope;
    const page = pages.get(key);
    if (!page) throw new Error("Unknown page");
    const speaker = page.speakers.get(since) ?? { next: 0, early: new Map(), texts: new Map() };
    page.speakers.set(since, speaker);
    if (number > speaker.next) await new Promise<void>((resolve) => speaker.early.set(number, resolve));
    try {
      const body = message.slice(start + 1);
      if (text === undefined)
        return unpack(speaker, body)
          .map((message) => page.take(message, url))
          .at(-1);
      const parts = speaker.texts.get(text) ?? [];
      speaker.texts.set(text, parts);
      return void parts.push(body);
    } finally {
      speaker.next = number + 1;
      speaker.early.get(speaker.next)?.();
      speaker.early.delete(speaker.next);
    }
  }

  return {
    register(take) {
      const key = randomUUID();
      pages.set(key, { take, speakers: new Map() });
      return key;
    },
    forget: (key) => pages.delete(key),
    receive,
    offer(text) {
      const path = `${FOLDER}${randomUUID()}`;
      offered.set(path, text);
      return path;
    },
    withdraw: (address) => offered.delete(address),
    answer(request) {
      const { pathname } = new URL(request.url);
      const text = offered.get(pathname);
      if (text === undefined)
        return pathname.startsWith(FOLDER) ? new Response(null, { status: 404 }) : undefined;
      offered.delete(pathname);
      // Readers drop the first byte order mark, which mustn't be one of the text's own.
      return new Response(text.startsWith("\ufeff") ? `\ufeff${text}` : text, {
        headers: { "Cache-Control": "no-store" },
      });
    },
  };
}

/** Puts the texts that went ahead into the messages that name them. */
function unpack(speaker: Speaker, body: string): PageMessage[] {
  const { texts } = speaker;
  if (texts.size === 0) return JSON.parse(body);
  speaker.texts = new Map();
  return JSON.parse(body, (_, value) => texts.get(value)?.join("") ?? value);
}
