/** For a worker that is given one long text after the other: each comes in parts, and nothing after the last one. */
export function hearText(take: (text: string) => void): void {
  const parts: string[] = [];
  addEventListener("message", ({ data }: MessageEvent<string | null>) => {
    if (data === null) take(parts.splice(0).join(""));
    else parts.push(data);
  });
}
