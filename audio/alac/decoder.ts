import { invalidAudio } from "../record";
import type { AlacFormat } from "./format";
import { type PacketBits, readBits, readSignedBits } from "./packet-bits";
import { DIFFERENCES, predict } from "./prediction";
import { readResiduals } from "./residuals";

const MONO = 0;
const STEREO = 1;
const END = 7;
/** What a packet of plain samples needs beside them, and more. */
const HEAD_BYTES = 1024;
const MOST_BYTES_OF_SAMPLE = 4;
/** No residual with the run after it takes more, even in broken data. */
const MOST_BYTES_OF_RESIDUAL = 8;
const FULL_SCALE = 2 ** -31;

/**
 * Gives a function that decodes one packet after the other into interleaved samples from -1 to 1. They stay valid until
 * its next call.
 */
export function createAlacDecoder(format: AlacFormat): (packet: Uint8Array) => Float32Array {
  const { bitDepth, packetFrames } = format;
  const output = new Float32Array(packetFrames * format.channels);
  const channels = Array.from({ length: format.channels }, () => new Int32Array(packetFrames));
  const mostPacketBytes = output.length * MOST_BYTES_OF_SAMPLE + HEAD_BYTES;
  // Broken data leads past the packet's end, but not past this room before that is noticed.
  const bytes = new Uint8Array(mostPacketBytes + packetFrames * MOST_BYTES_OF_RESIDUAL + HEAD_BYTES);
  const bits: PacketBits = { view: new DataView(bytes.buffer), position: 0 };
  let end = 0;

  function requireRoom(): void {
    if (bits.position > end) throw brokenPacket();
  }

  /** Fills the channels of one element and gives the part of each that it filled. */
  function readElement(channels: readonly Int32Array[]): Int32Array[] {
    bits.position += 16;
    const isShortened = readBits(bits, 1) === 1;
    const lowBits = readBits(bits, 2) * 8;
    const isPlain = readBits(bits, 1) === 1;
    const frames = isShortened ? readBits(bits, 32) : packetFrames;
    if (frames > packetFrames || lowBits >= bitDepth) throw brokenPacket();
    const samples = channels.map((channel) => channel.subarray(0, frames));
    if (isPlain) readPlainSamples(samples);
    else readPredictedSamples(samples, lowBits);
    requireRoom();
    return samples;
  }

  function readPlainSamples(samples: readonly Int32Array[]): void {
    const frames = samples[0]?.length ?? 0;
    for (let frame = 0; frame < frames; frame++) {
      for (const channel of samples) channel[frame] = readSignedBits(bits, bitDepth);
    }
  }

  /** The lowest bits are noise that nothing predicts, so some encoders keep them apart. */
  function readPredictedSamples(samples: readonly Int32Array[], lowBits: number): void {
    const sampleBits = bitDepth - lowBits + samples.length - 1;
    const mixShift = readBits(bits, 8);
    const mixWeight = readBits(bits, 8);
    const predictions = samples.map(() => readPrediction(bits));
    const lowBitsStart = bits.position;
    for (const channel of samples) bits.position += lowBits * channel.length;
    samples.forEach((channel, index) => {
      requireRoom();
      const prediction = predictions[index];
      if (!prediction) return;
      const { historyFactor, isTwice, shift, weights } = prediction;
      const historyMultiplier = (format.historyMultiplier * historyFactor) >> 2;
      readResiduals(bits, channel, sampleBits, { ...format, historyMultiplier });
      if (isTwice) predict(channel, new Int16Array(DIFFERENCES), 0, sampleBits);
      predict(channel, weights, shift, sampleBits);
    });
    const [left, right] = samples;
    if (left && right && mixWeight > 0) unmix(left, right, mixWeight, mixShift);
    if (lowBits > 0) appendLowBits(bits.view, lowBitsStart, samples, lowBits);
  }

  return (packet) => {
    if (packet.length > mostPacketBytes) throw brokenPacket();
    bytes.set(packet);
    bits.position = 0;
    end = packet.length * 8;
    const samples: Int32Array[] = [];
    for (;;) {
      const element = readBits(bits, 3);
      requireRoom();
      if (element === END) break;
      const next = samples.length + (element === STEREO ? 2 : 1);
      if ((element !== MONO && element !== STEREO) || next > channels.length) throw brokenPacket();
      samples.push(...readElement(channels.slice(samples.length, next)));
    }
    if (samples.length < channels.length) throw brokenPacket();
    return interleave(samples, output, bitDepth);
  };
}

function brokenPacket(): Error {
  return invalidAudio("Invalid Apple Lossless packet");
}

function readPrediction(bits: PacketBits) {
  const isTwice = readBits(bits, 4) > 0;
  const shift = readBits(bits, 4);
  const historyFactor = readBits(bits, 3);
  const weights = new Int16Array(readBits(bits, 5));
  for (let tap = weights.length - 1; tap >= 0; tap--) weights[tap] = readSignedBits(bits, 16);
  return { historyFactor, isTwice, shift, weights };
}

/** Takes the two channels out of their weighted middle and their difference. */
function unmix(left: Int32Array, right: Int32Array, weight: number, shift: number): void {
  for (let frame = 0; frame < left.length; frame++) {
    const difference = right[frame] ?? 0;
    const second = (left[frame] ?? 0) - (Math.imul(difference, weight) >> shift);
    left[frame] = second + difference;
    right[frame] = second;
  }
}

function appendLowBits(view: DataView, start: number, samples: readonly Int32Array[], lowBits: number): void {
  samples.forEach((channel, index) => {
    let position = start + lowBits * index;
    for (let frame = 0; frame < channel.length; frame++) {
      const low = (view.getUint32(position >>> 3) << (position & 7)) >>> (32 - lowBits);
      channel[frame] = ((channel[frame] ?? 0) << lowBits) | low;
      position += lowBits * samples.length;
    }
  });
}

/** Only broken data has more bits than the samples; they are cut off, as by every other decoder. */
function interleave(samples: readonly Int32Array[], output: Float32Array, bitDepth: number): Float32Array {
  const width = samples.length;
  const unused = 32 - bitDepth;
  samples.forEach((channel, index) => {
    for (let frame = 0; frame < channel.length; frame++) {
      output[frame * width + index] = ((channel[frame] ?? 0) << unused) * FULL_SCALE;
    }
  });
  return output.subarray(0, (samples[0]?.length ?? 0) * width);
}
