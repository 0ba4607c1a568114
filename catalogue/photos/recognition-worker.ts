/**
 * Reads barcodes and text of photos beside the page's thread. All that it needs lies next to it: nothing is asked of
 * the network. It works for one run and is then ended, which also stops it in the middle of a photo.
 */
import createTesseractCore from "tesseract.js-core/tesseract-core-simd-lstm.js";
import { prepareZXingModule, type ReadResult, readBarcodes } from "zxing-wasm/reader";
import { coverBars, encodeGrey, type GreyPicture, type Point, sharpen, toGrey } from "./grey-picture";
import { readLines } from "./read-lines";

export interface RecognitionRequest {
  photo: ImageData;
  /** Names of models, that of the photo's main language first. */
  languages: readonly string[];
}

export type RecognitionReply =
  | { kind: "progress"; share: number }
  | { kind: "result"; text: string; codes: string[] }
  | { kind: "fault"; message: string };

const ONLY_NEURAL = 1;
/** The program tells a number that begins with 30 once it has found the lines. */
const LINES_FOUND = 30;
/** Lines that slope less are read as well as straight ones. */
const LEAST_SLOPE = 0.005;

const besideThis = (name: string) => new URL(name, self.location.href).href;
const formats = { ean_13: "EAN13", ean_8: "EAN8", upc_a: "UPCA", upc_e: "UPCE" } as const;

let reader: ReturnType<typeof openReader> | undefined;

self.addEventListener("message", async ({ data }: MessageEvent<RecognitionRequest>) => {
  try {
    const picture = toGrey(data.photo);
    const codes = await detectBarcodes(data.photo, picture);
    for (const { corners } of codes) coverBars(picture, corners);
    reader ??= openReader(data.languages);
    reply({ kind: "result", codes: codes.map(({ text }) => text), text: (await reader)(picture) });
  } catch (error) {
    reply({ kind: "fault", message: String(error) });
  }
});

function reply(message: RecognitionReply): void {
  self.postMessage(message);
}

/** Loads the program that reads text, and gives what reads one photo. */
async function openReader(languages: readonly string[]): Promise<(picture: GreyPicture) => string> {
  const [core, ...models] = await Promise.all([
    createTesseractCore({
      locateFile: besideThis,
      print: () => {},
      printErr: () => {},
      TesseractProgress: (percent) =>
        reply({ kind: "progress", share: Math.max(0, (percent - LINES_FOUND) / (100 - LINES_FOUND)) }),
    }),
    ...languages.map(loadModel),
  ]);
  for (const [place, model] of models.entries()) {
    core.FS.writeFile(`./${languages[place]}.traineddata`, model);
  }
  const api = new core.TessBaseAPI();
  if (api.Init(null, languages.join("+"), ONLY_NEURAL) !== 0) throw new Error("Models not readable");
  // Finds the parts of a page itself, and keeps what stands in columns apart.
  api.SetVariable("tessedit_pageseg_mode", "3");
  api.SetVariable("preserve_interword_spaces", "1");

  return (picture) => {
    core.FS.writeFile("/input", encodeGrey(picture));
    if (api.SetImageFile(1, 0) !== 0) throw new Error("Picture not readable");
    api.FindLines();
    const slope = api.GetGradient();
    if (Math.abs(slope) >= LEAST_SLOPE) api.SetImageFile(1, slope);
    api.Recognize(null);
    return readLines(api.GetTSVText(0));
  };
}

async function loadModel(language: string): Promise<Uint8Array> {
  const { ok, body } = await fetch(besideThis(`${language}.traineddata.gz`));
  if (!ok || !body) throw new Error(`No model for ${language}`);
  return new Response(body.pipeThrough(new DecompressionStream("gzip"))).bytes();
}

/** What some systems bring themselves; TypeScript doesn't know it yet. */
interface BarcodeDetector {
  detect(picture: ImageData): Promise<{ rawValue: string; cornerPoints: Point[] }[]>;
}
interface BarcodeDetectorClass {
  new (options: { formats: string[] }): BarcodeDetector;
  getSupportedFormats(): Promise<string[]>;
}

interface FoundCode {
  text: string;
  corners: readonly Point[];
}

/** A photo without a readable barcode is nothing unusual, so this never fails. */
async function detectBarcodes(photo: ImageData, picture: GreyPicture): Promise<FoundCode[]> {
  const attempts = [
    () => detectBySystem(photo),
    // The blurred bars of a small barcode may even pass for another number.
    () => readBars(sharpen(picture)),
    () => readBars(picture),
  ];
  for (const attempt of attempts) {
    const found = await attempt().catch(() => []);
    if (found.length > 0) return found;
  }
  return [];
}

async function detectBySystem(photo: ImageData): Promise<FoundCode[]> {
  const { BarcodeDetector } = self as { BarcodeDetector?: BarcodeDetectorClass };
  const known = (await BarcodeDetector?.getSupportedFormats()) ?? [];
  const usable = Object.keys(formats).filter((format) => known.includes(format));
  if (!BarcodeDetector || usable.length === 0) return [];
  const codes = await new BarcodeDetector({ formats: usable }).detect(photo);
  return codes.map(({ cornerPoints, rawValue }) => ({ text: rawValue, corners: cornerPoints }));
}

async function readBars(picture: GreyPicture): Promise<FoundCode[]> {
  prepareZXingModule({ overrides: { locateFile: besideThis } });
  const found = await readBarcodes(encodeGrey(picture), { formats: Object.values(formats), tryHarder: true });
  // The worn edge of a barcode may pass for another one: what more of its height says is true.
  const codes: ReadResult[] = [];
  for (const code of found.toSorted((a, b) => b.lineCount - a.lineCount)) {
    if (!codes.some((better) => isSamePlace(better, code))) codes.push(code);
  }
  return codes.map(({ text, position }) => ({ text, corners: Object.values(position) }));
}

function isSamePlace({ position: better }: ReadResult, { position: other }: ReadResult): boolean {
  const { topLeft, topRight, bottomRight } = better;
  const width = Math.hypot(topRight.x - topLeft.x, topRight.y - topLeft.y);
  const x = (topLeft.x + bottomRight.x - other.topLeft.x - other.bottomRight.x) / 2;
  const y = (topLeft.y + bottomRight.y - other.topLeft.y - other.bottomRight.y) / 2;
  return Math.hypot(x, y) < width;
}
