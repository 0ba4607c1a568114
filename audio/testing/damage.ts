export type Random = (below: number) => number;

/** Made-up numbers that are the same at every run. */
export function randomNumbers(seed: number): Random {
  let state = seed * 0x9e3779b9;
  return (below) => {
    state = Math.imul(state ^ (state >>> 15), state | 1) + 0x6d2b79f5;
    state ^= state + Math.imul(state ^ (state >>> 7), state | 61);
    return ((state ^ (state >>> 14)) >>> 0) % below;
  };
}

/** Does to a copy what bad disks, broken programs and ended downloads do, mostly where the sizes stand. */
export function damage(sound: Buffer, random: Random): Buffer {
  let bytes = Buffer.from(sound);
  for (let times = 1 + random(3); times > 0 && bytes.length > 8; times--) {
    const place = random([64, 2000, bytes.length][random(3)] ?? 1) % (bytes.length - 4);
    const position = random(4) === 0 ? bytes.length - 4 - place : place;
    switch (random(6)) {
      case 0:
        bytes[position] = random(256);
        break;
      case 1:
        bytes.writeUInt32BE([0, 1, 0x7f7f7f7f, 0x7fffffff, 0xffffffff][random(5)] ?? 0, position);
        break;
      case 2:
        bytes = bytes.subarray(0, position);
        break;
      case 3:
        bytes = Buffer.concat([bytes.subarray(0, position), bytes.subarray(position + random(3000))]);
        break;
      case 4:
        bytes = Buffer.concat([bytes.subarray(0, position + random(3000)), bytes.subarray(position)]);
        break;
      case 5:
        for (let index = position; index < bytes.length; index++) bytes[index] = random(256);
        break;
    }
  }
  return bytes;
}
