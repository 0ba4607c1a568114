/** Where a page may go: the program is asked about each request that it wants to hear of. */
import { toProgramAddress } from "./addresses";
import type { DevToolsSession } from "./devtools";
import type { ChromiumSession } from "./session";

export interface NavigationGuard {
  tools: DevToolsSession;
  mainFrameId: string;
  session: ChromiumSession;
  /** The program itself loads this address; only the page's own wishes are asked about. */
  isOwnLoad(pageAddress: string): boolean;
  refusesNavigation(address: string): boolean;
}

export async function guardNavigation(guard: NavigationGuard): Promise<void> {
  const { tools, session } = guard;
  const filter = session.filter();

  async function isRefused(pageAddress: string, isMainDocument: boolean): Promise<boolean> {
    const url = toProgramAddress(pageAddress);
    if (isMainDocument && !guard.isOwnLoad(pageAddress) && guard.refusesNavigation(url)) return true;
    if (!filter) return false;
    return new Promise((resolve) => filter({ url }, ({ cancel = false }) => resolve(cancel)));
  }

  tools.on("Fetch.requestPaused", async ({ requestId, request, resourceType, frameId }) => {
    const isMainDocument = resourceType === "Document" && frameId === guard.mainFrameId;
    const answer = (await isRefused(request.url, isMainDocument))
      ? // An aborted load leaves the page as it is.
        tools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      : tools.send("Fetch.continueRequest", { requestId });
    // The request may have ended by itself.
    answer.catch(() => {});
  });
  await tools.send("Fetch.enable", {
    patterns: [filter ? { urlPattern: "*" } : { resourceType: "Document" }],
  });
}
