/** The requests of a page that are seen before they leave the browser: its questions, and where it wants to go. */
import { toProgramAddress } from "./addresses";
import type { DevToolsSession } from "./devtools";
import { MESSAGES_PATH } from "./page-messages";
import type { ChromiumSession } from "./session";

interface PageRequestsOptions {
  tools: DevToolsSession;
  mainFrameId: string;
  session: ChromiumSession;
  /** The program itself loads this address; only the page's own wishes are asked about. */
  isOwnLoad(pageAddress: string): boolean;
  refusesNavigation(address: string): boolean;
  /** Answers a question of the page. */
  answer(text: string): Promise<unknown>;
}

export async function handleRequests(options: PageRequestsOptions): Promise<void> {
  const { tools, session } = options;
  const filter = session.filter();

  async function isRefused(pageAddress: string, isMainDocument: boolean): Promise<boolean> {
    const url = toProgramAddress(pageAddress);
    if (isMainDocument && !options.isOwnLoad(pageAddress) && options.refusesNavigation(url)) return true;
    if (!filter) return false;
    return new Promise((resolve) => filter({ url }, ({ cancel = false }) => resolve(cancel)));
  }

  /**
   * A page has six connections to its server at most, and music may hold them all. A question stops the page until
   * it is answered, so it must not wait for one.
   */
  async function answerQuestion(requestId: string, parts: { bytes?: string }[]): Promise<void> {
    const text = Buffer.concat(parts.map(({ bytes = "" }) => Buffer.from(bytes, "base64"))).toString("utf8");
    const body = Buffer.from(JSON.stringify({ value: await options.answer(text) })).toString("base64");
    await tools.send("Fetch.fulfillRequest", { requestId, responseCode: 200, body });
  }

  tools.on("Fetch.requestPaused", async ({ requestId, request, resourceType, frameId }) => {
    if (request.url.endsWith(MESSAGES_PATH)) {
      answerQuestion(requestId, request.postDataEntries ?? []).catch(() => {
        tools.send("Fetch.failRequest", { requestId, errorReason: "Failed" }).catch(() => {});
      });
      return;
    }
    const isMainDocument = resourceType === "Document" && frameId === options.mainFrameId;
    const answer = (await isRefused(request.url, isMainDocument))
      ? // An aborted load leaves the page as it is.
        tools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      : tools.send("Fetch.continueRequest", { requestId });
    // The request may have ended by itself.
    answer.catch(() => {});
  });
  await tools.send("Fetch.enable", {
    patterns: filter
      ? [{ urlPattern: "*" }]
      : [{ resourceType: "Document" }, { urlPattern: `*${MESSAGES_PATH}` }],
  });
}
