/** How a service asks the network; tests answer in its place. */
export type Fetcher = (address: string, options: RequestInit) => Promise<Response>;

interface BodyLimit {
  readonly mostBytes: number;
  readonly tooLarge: () => Error;
}

/** Reads an answer's body, but never more than the limit, whatever length it promised. */
export async function readBody(
  response: Response,
  { mostBytes, tooLarge }: BodyLimit,
): Promise<Buffer<ArrayBuffer>> {
  const reader = response.body?.getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  try {
    if (Number(response.headers.get("Content-Length")) > mostBytes) throw tooLarge();
    for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
      length += part.value.length;
      if (length > mostBytes) throw tooLarge();
      chunks.push(part.value);
    }
    return Buffer.concat(chunks, length);
  } finally {
    await reader?.cancel().catch(() => undefined);
  }
}
