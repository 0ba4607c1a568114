/** Plays the services that the program asks outside. Without it the program of a test has no network. */
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export interface OutsideServices extends AsyncDisposable {
  /** Hosts and paths that were asked for, in their order. */
  readonly asked: string[];
}

/** Answers by host and path: pictures as bytes, all else as JSON. A function answers as it likes. */
export async function startServices(
  answers: Record<string, object | ((response: ServerResponse) => void)>,
): Promise<OutsideServices> {
  const asked: string[] = [];
  const server = createServer(({ url = "" }, response) => {
    const address = url.slice(1);
    asked.push(address);
    const answer = answers[address.split("?")[0] ?? ""];
    if (typeof answer === "function") return answer(response);
    response.writeHead(answer ? 200 : 404);
    response.end(answer instanceof Uint8Array ? answer : JSON.stringify(answer ?? {}));
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  process.env.KLANGFACH_SERVICES = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    asked,
    async [Symbol.asyncDispose]() {
      delete process.env.KLANGFACH_SERVICES;
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
