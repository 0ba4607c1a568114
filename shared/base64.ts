/** The largest text file, in bytes of UTF-8, that the interface exports. */
export const maxTextFileBytes = 256 * 1024 * 1024;

const LONGEST_TEXT = 84 * 1024 * 1024;
const MOST_BYTES = 60 * 1024 * 1024;
/** Large files are converted in pieces, several times faster than as one text; three bytes make four characters. */
const PIECE_BYTES = 24_576;
const PIECE_CHARACTERS = 32_768;
const BLOCK_BYTES = 750_000;

/** Blocks of a long file whose base64 texts make that of the whole, one after the other. */
export function* base64Blocks(bytes: Uint8Array): Iterable<Uint8Array> {
  for (let start = 0; start < bytes.length; start += BLOCK_BYTES) {
    yield bytes.subarray(start, start + BLOCK_BYTES);
  }
}

export function bytesToBase64(bytes: Uint8Array): string {
  const pieces: string[] = [];
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    // Spreading the bytes would take five times as long.
    const piece: string = Reflect.apply(
      String.fromCharCode,
      null,
      bytes.subarray(start, start + PIECE_BYTES),
    );
    pieces.push(btoa(piece));
  }
  return pieces.join("");
}

export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const padding = text.endsWith("==") ? 2 : text.endsWith("=") ? 1 : 0;
  // Looks for a wrong character, because a pattern for the whole text would run out of memory.
  const wrong = text.length % 4 !== 0 || /[^A-Za-z0-9+/]/.test(text.slice(0, text.length - padding));
  if (text.length > LONGEST_TEXT || wrong) throw new Error("Ungültige Binärdatei");
  const size = (text.length / 4) * 3 - padding;
  if (size > MOST_BYTES) throw new Error("Datei ist zu groß");
  const bytes = new Uint8Array(size);
  let end = 0;
  for (let start = 0; start < text.length; start += PIECE_CHARACTERS) {
    const piece = atob(text.slice(start, start + PIECE_CHARACTERS));
    for (let index = 0; index < piece.length; index += 1) bytes[end++] = piece.charCodeAt(index);
  }
  return bytes;
}
