/**
 * Gives what `read` puts into its target, block by block, and reads the next one while the last is used. Both keep
 * their memory, because fresh memory for each block would take longer than the reading: a block is gone when the next
 * one is asked for. `read` tells how many bytes came; none end it.
 */
export async function* readAhead(
  blockBytes: number,
  read: (target: Buffer, position: number) => Promise<number>,
): AsyncGenerator<Buffer> {
  let free = Buffer.allocUnsafeSlow(blockBytes);
  let used = Buffer.allocUnsafeSlow(blockBytes);
  let position = 0;
  let reading = read(free, position);
  for (;;) {
    const bytes = await reading;
    if (bytes === 0) return;
    position += bytes;
    const block = free.subarray(0, bytes);
    [free, used] = [used, free];
    reading = read(free, position);
    // Whoever asks for no more blocks doesn't hear how this one fares.
    reading.catch(() => undefined);
    yield block;
  }
}
