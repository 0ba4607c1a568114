import { afterEach, expect, test, vi } from "vitest";
import type { KFNative } from "../../../shared/bridge";
import { type BridgeRequest, sendRequest } from "./bridge";

afterEach(() => {
  delete window.KFNative;
});

const request: BridgeRequest = {
  channel: "paths",
  id: "paths-1",
  fields: { action: "status" },
  timeout: 50,
  toError: (failure) => failure,
};

function answer(detail: object): void {
  window.dispatchEvent(new CustomEvent("kf-paths1950-result", { detail }));
}

test("a request takes the answer with its own id", async () => {
  const pathRequest1950 = vi.fn<KFNative["pathRequest1950"]>();
  window.KFNative = { pathRequest1950 };
  const first = sendRequest(request);
  const second = sendRequest({ ...request, id: "paths-2" });
  answer({ requestId: "paths-2", success: true, result: "two" });
  answer({ requestId: "paths-1", success: true, result: "one" });
  answer({ requestId: "paths-1", success: true, result: "late" });
  expect(await Promise.all([first, second])).toEqual(["one", "two"]);
  expect(pathRequest1950.mock.calls[0]).toEqual(["paths-1", '{"action":"status"}']);
});

test.each<[string, KFNative["pathRequest1950"] | undefined, object]>([
  ["without the operation", undefined, { reason: "unavailable" }],
  ["without an answer in time", () => undefined, { reason: "timeout" }],
  [
    "when the host refuses",
    (requestId) => queueMicrotask(() => answer({ requestId, success: false, error: "busy" })),
    { reason: "answer", answer: { requestId: "paths-1", success: false, error: "busy" } },
  ],
  [
    "when the call throws",
    () => {
      throw "broken";
    },
    { reason: "call", error: "broken" },
  ],
])("a request fails %s", async (_, pathRequest1950, failure) => {
  window.KFNative = pathRequest1950 ? { pathRequest1950 } : {};
  await expect(sendRequest(request)).rejects.toEqual(failure);
});

test("an aborted request ends at once, and one aborted before is never sent", async () => {
  const pathRequest1950 = vi.fn<KFNative["pathRequest1950"]>();
  window.KFNative = { pathRequest1950 };
  const abort = new AbortController();
  const { signal } = abort;
  const waiting = sendRequest({ ...request, signal });
  abort.abort();
  await expect(waiting).rejects.toMatchObject({ reason: "aborted" });
  await expect(sendRequest({ ...request, signal })).rejects.toMatchObject({ reason: "aborted" });
  expect(pathRequest1950).toHaveBeenCalledTimes(1);
});
