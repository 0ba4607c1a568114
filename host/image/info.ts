/** Type and pixel size of a picture, read from its header before anything is decoded. */
export interface ImageInfo {
  mime: "image/jpeg" | "image/png" | "image/webp";
  width: number;
  height: number;
}

/** Nothing when the bytes are no JPEG, PNG or WebP picture with a size. */
export function imageInfo(bytes: Uint8Array): ImageInfo | undefined {
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const info = jpegInfo(data) ?? pngInfo(data) ?? webpInfo(data);
  return info && info.width > 0 && info.height > 0 ? info : undefined;
}

function jpegInfo(data: Buffer): ImageInfo | undefined {
  if (data.length < 4 || data.readUInt16BE(0) !== 0xffd8) return undefined;
  let at = 2;
  while (at + 9 <= data.length && data[at] === 0xff) {
    const marker = data.readUInt8(at + 1);
    if (marker === 0xff) {
      at += 1;
    } else if (isStandalone(marker)) {
      at += 2;
    } else if (isFrameStart(marker)) {
      return { mime: "image/jpeg", height: data.readUInt16BE(at + 5), width: data.readUInt16BE(at + 7) };
    } else if (marker === START_OF_SCAN || marker === END_OF_IMAGE) {
      return undefined;
    } else {
      at += 2 + data.readUInt16BE(at + 2);
    }
  }
  return undefined;
}

const START_OF_SCAN = 0xda;
const END_OF_IMAGE = 0xd9;

/** Markers without a segment behind them: TEM and the restart markers. */
function isStandalone(marker: number): boolean {
  return marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7);
}

/** All frame types; 0xc4, 0xc8 and 0xcc in their midst are tables. */
function isFrameStart(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
}

const PNG_START = Buffer.from("\x89PNG\r\n\x1a\n\0\0\0\rIHDR", "latin1");

function pngInfo(data: Buffer): ImageInfo | undefined {
  if (data.length < 24 || !data.subarray(0, 16).equals(PNG_START)) return undefined;
  return { mime: "image/png", width: data.readUInt32BE(16), height: data.readUInt32BE(20) };
}

function webpInfo(data: Buffer): ImageInfo | undefined {
  if (data.length < 30 || data.toString("latin1", 0, 4) !== "RIFF") return undefined;
  switch (data.toString("latin1", 8, 16)) {
    case "WEBPVP8X":
      return { mime: "image/webp", width: data.readUIntLE(24, 3) + 1, height: data.readUIntLE(27, 3) + 1 };
    case "WEBPVP8L": {
      if (data[20] !== 0x2f) return undefined;
      const sizes = data.readUInt32LE(21);
      return { mime: "image/webp", width: (sizes & 0x3fff) + 1, height: ((sizes >>> 14) & 0x3fff) + 1 };
    }
    case "WEBPVP8 ":
      // The upper two bits of each number are a scaling hint.
      if (data.readUIntBE(23, 3) !== 0x9d012a) return undefined;
      return {
        mime: "image/webp",
        width: data.readUInt16LE(26) & 0x3fff,
        height: data.readUInt16LE(28) & 0x3fff,
      };
    default:
      return undefined;
  }
}
