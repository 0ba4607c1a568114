/** Page storage and network context: what pages of one session share, and who answers them. */
import { randomBytes } from "node:crypto";
import type { DesktopSession } from "../desktop";
import type { AnswerRequest } from "./page-server";

type RequestFilter = Parameters<DesktopSession["webRequest"]["onBeforeRequest"]>[0];

export interface ChromiumSession extends DesktopSession {
  /** Sessions in memory belong to pages that are only drawn, never seen. */
  readonly inMemory: boolean;
  /** Only pages of this session know it. */
  readonly token: string;
  answer: AnswerRequest;
  filter(): RequestFilter | undefined;
}

/** Local storage reaches the disk a second after its change; there is no way to hurry it. */
const WRITTEN_AFTER_MS = 1500;

export function createSession(inMemory: boolean): ChromiumSession {
  const handlers = new Map<string, AnswerRequest>();
  let filter: RequestFilter | undefined;
  return {
    inMemory,
    token: randomBytes(32).toString("hex"),
    answer(request) {
      const handler = handlers.get(new URL(request.url).protocol.slice(0, -1));
      return handler ? handler(request) : new Response(null, { status: 404 });
    },
    filter: () => filter,
    flushStorageData: () => new Promise((resolve) => setTimeout(resolve, WRITTEN_AFTER_MS)),
    protocol: { handle: (scheme, handler) => handlers.set(scheme, handler) },
    // Every page starts with all permissions refused, and the program can only refuse.
    setPermissionRequestHandler() {},
    setPermissionCheckHandler() {},
    webRequest: {
      onBeforeRequest(listener) {
        filter = listener;
      },
    },
  };
}
