/** Answers the page's requests for a merge, one after the other. */

import { UnsoundMediumError } from "../../documents/medium-line";
import { errorCode, errorMessage } from "../../shared/errors";
import { textParts } from "../../shared/long-text";
import { createStateDatabase } from "../../ui/shell/store/state-database";
import type { MergeReply, MergeWorkerRequest } from "./merge-client";
import { createMergeEngine } from "./merge-engine";

const RECORDS_AT_ONCE = 50;

/** A worker with a name of its own reads the database of that name. */
const engine = createMergeEngine(createStateDatabase(self.name || undefined));
/** The texts that are still coming, by the number of their request. */
const texts = new Map<number, string[]>();
let last: Promise<void> = Promise.resolve();

const reply = (message: MergeReply) => postMessage(message);

addEventListener("message", ({ data }: MessageEvent<MergeWorkerRequest>) => {
  if (data.kind === "text") {
    const parts = texts.get(data.id);
    if (parts) parts.push(data.text);
    else texts.set(data.id, [data.text]);
    return;
  }
  const text = texts.get(data.id)?.join("") ?? "";
  texts.delete(data.id);
  last = last.then(async () => {
    try {
      reply({ id: data.id, kind: "result", value: await answer(data, text) });
    } catch (error) {
      reply({
        id: data.id,
        kind: "fault",
        message: errorMessage(error),
        code: errorCode(error),
        medium: error instanceof UnsoundMediumError ? error.medium : undefined,
        isSyntax: error instanceof SyntaxError,
      });
    }
  });
});

async function answer(
  request: Exclude<MergeWorkerRequest, { kind: "text" }>,
  text: string,
): Promise<unknown> {
  if (request.kind === "missing") return engine.missing(request.digests);
  if (request.kind === "file") return engine.takeFile(text, request.scope, request.sha256);
  if (request.kind === "backup") return engine.takeBackup(text);
  if (request.kind === "preview") return engine.preview(request.merge);
  const { changed, file, ...rest } = await engine.merge(request.merge);
  for (let start = 0; start < changed.length; start += RECORDS_AT_ONCE) {
    reply({ id: request.id, kind: "records", part: changed.slice(start, start + RECORDS_AT_ONCE) });
  }
  for (const part of textParts(file)) reply({ id: request.id, kind: "text", part });
  return rest;
}
