/** Reads a packet bit by bit, the highest bit of each byte first. */
export interface PacketBits {
  readonly view: DataView;
  /** In bits from the packet's start. */
  position: number;
}

/** Reads up to 32 bits as a whole number without sign. */
export function readBits(bits: PacketBits, count: number): number {
  if (count > 16) return readBits(bits, count - 16) * 0x10000 + readBits(bits, 16);
  const { view, position } = bits;
  bits.position += count;
  const window = view.getUint32(position >>> 3) << (position & 7);
  return count === 0 ? 0 : window >>> (32 - count);
}

/** Reads up to 32 bits whose first one is the sign. */
export function readSignedBits(bits: PacketBits, count: number): number {
  const unused = 32 - count;
  return (readBits(bits, count) << unused) >> unused;
}
