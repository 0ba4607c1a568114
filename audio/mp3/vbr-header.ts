import type { MpegHeader } from "./frame-header";

/** What an encoder wrote into the first frame about all frames. */
export interface VbrHeader {
  /** `Info` marks a constant bitrate, `Xing` a changing one; old encoders don't keep to it. */
  readonly type: "Xing" | "Info" | "VBRI";
  readonly frames?: number;
  readonly bytes?: number;
}

const VBRI_OFFSET = 36;
const VBRI_BYTES = 18;

/** Reads the header in the first frame; "invalid" when it begins like one and can't be right. */
export function vbrHeader(bytes: Buffer, header: MpegHeader): VbrHeader | "invalid" | undefined {
  if (header.layer !== 3) return undefined;
  const offset = 4 + (header.hasCrc ? 2 : 0) + sideInformationBytes(header);
  const tag = bytes.toString("latin1", offset, offset + 4);
  if ((tag === "Xing" || tag === "Info") && offset + 8 <= bytes.length) return readXing(bytes, offset, tag);

  const isVbri = bytes.toString("latin1", VBRI_OFFSET, VBRI_OFFSET + 4) === "VBRI";
  if (!isVbri || VBRI_OFFSET + VBRI_BYTES > bytes.length) return undefined;
  if (bytes.readUInt16BE(VBRI_OFFSET + 4) !== 1) return "invalid";
  return {
    type: "VBRI",
    bytes: bytes.readUInt32BE(VBRI_OFFSET + 10),
    frames: bytes.readUInt32BE(VBRI_OFFSET + 14),
  };
}

function sideInformationBytes({ version, channels }: MpegHeader): number {
  if (version === 1) return channels === 1 ? 17 : 32;
  return channels === 1 ? 9 : 17;
}

function readXing(bytes: Buffer, offset: number, type: "Xing" | "Info"): VbrHeader | "invalid" {
  const flags = bytes.readUInt32BE(offset + 4);
  const hasFrames = (flags & 1) !== 0;
  const hasBytes = (flags & 2) !== 0;
  const framesOffset = offset + 8;
  const bytesOffset = framesOffset + (hasFrames ? 4 : 0);
  if (bytesOffset + (hasBytes ? 4 : 0) > bytes.length) return "invalid";
  return {
    type,
    ...(hasFrames && { frames: bytes.readUInt32BE(framesOffset) }),
    ...(hasBytes && { bytes: bytes.readUInt32BE(bytesOffset) }),
  };
}
