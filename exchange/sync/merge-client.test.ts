import { expect, test } from "vitest";
import { SharedFileError } from "./contract";
import { createMergeClient, type MergeReply, type MergeWorkerRequest } from "./merge-client";

test("a worker that dies while a file comes in speaks neither against the file nor for half of it", async () => {
  const asked: string[] = [];
  const createWorker = () => {
    const worker = {
      terminate() {},
      postMessage({ id, kind }: MergeWorkerRequest) {
        asked.push(kind);
        const reply: MergeReply = { id, kind: "result", value: ["1"] };
        if (kind === "missing") setTimeout(() => worker.onmessage?.({ data: reply }));
        if (kind === "text") worker.onerror?.({ message: "out of memory" });
      },
      onerror: undefined as ((event: { message: string }) => void) | undefined,
      onmessage: undefined as ((event: { data: MergeReply }) => void) | undefined,
    };
    return worker as unknown as Worker;
  };
  const { takeFiles } = createMergeClient(createWorker);
  const file = ["x".repeat(150_000), "y".repeat(150_000)];
  const failure = await takeFiles([{ name: "a", sha256: "1" }], "", async () => file).catch((error) => error);
  expect(failure).toMatchObject({ message: "out of memory" });
  expect(failure).not.toBeInstanceOf(SharedFileError);
  expect(asked).toEqual(["missing", "text"]);
});
