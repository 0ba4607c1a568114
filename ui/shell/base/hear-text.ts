/** For a worker that is given one long text after the other: each comes in parts, and nothing after the last one. */
export function hearText(take: (text: string) => void): void {
  const parts: string[] = [];
  addEventListener("message", ({ data }: MessageEvent<unknown>) => {
    if (data === null) take(parts.splice(0).join(""));
    else if (typeof data === "string") parts.push(data);
  });
}
