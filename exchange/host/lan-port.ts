/** How the host and the thread of an exchange speak: in JSON, which long texts precede in pieces. */
import { setImmediate as answerOthers } from "node:timers/promises";
import type { MessagePort, Worker } from "node:worker_threads";
import { createLongTexts, packLongTexts } from "../../shared/long-text";

type Port = Pick<MessagePort | Worker, "postMessage"> & {
  on(event: "message", listener: (message: PortMessage) => void): unknown;
};
type PortMessage = { piece: string } | { json: string };

/**
 * Lets the event loop run after each piece, so a large payload doesn't hold up other work. The
 * JSON goes last, because its arrival makes the other end assemble the message.
 */
export async function tellPort(port: Port, message: object): Promise<void> {
  const { json, ahead } = packLongTexts(message);
  for (const { pieces } of ahead) {
    for (const piece of pieces) {
      port.postMessage({ piece } satisfies PortMessage);
      await answerOthers();
    }
  }
  port.postMessage({ json } satisfies PortMessage);
}

export function hearPort(port: Port, take: (message: unknown) => void): void {
  const texts = createLongTexts();
  // Messages arrive in the order they were posted, so the pieces are here before the JSON that
  // needs them. Only the JSON reaches take.
  port.on("message", (message) => {
    if ("piece" in message) texts.take(message.piece);
    else take(texts.unpack(message.json));
  });
}
