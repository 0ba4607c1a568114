/** Reads text and article numbers of photos on this computer. Nothing leaves it. */
import { waitWithin } from "../../shared/async";
import { findBarcodes, isValidGtin, plainGtin } from "./gtin";
import { mendAlphabet } from "./lookalikes";
import { drawPhoto, type Photo } from "./photo-pictures";
import type { RecognitionReply, RecognitionRequest } from "./recognition-worker";

export interface RecognizedPhotos {
  /** That of each photo, an empty line between them. */
  text: string;
  /** Article numbers in the order of their finding. */
  barcodes: string[];
}

interface RecognitionOptions {
  /** Hears whole percents. */
  onProgress: (percent: number) => void;
  signal: AbortSignal;
  /** In which the photographed text is written. */
  language: string;
}

/** The models' names by language. */
const MODELS: Readonly<Record<string, string>> = {
  de: "deu",
  en: "eng",
  nl: "nld",
  fr: "fra",
  es: "spa",
  pt: "por",
  ru: "rus",
  el: "ell",
};

const createRecognizer = () => new Worker("ocr/recognitionWorker.js", { type: "module" });

/** Ends at once when the signal fires, whatever runs then. */
export async function recognizePhotos(
  photos: readonly Photo[],
  { onProgress, signal, language }: RecognitionOptions,
  createWorker = createRecognizer,
): Promise<RecognizedPhotos> {
  if (photos.length === 0) throw new Error("Bitte zuerst ein Foto aufnehmen oder auswählen.");
  // English words stand on sleeves of every country.
  const languages = [...new Set([MODELS[language.slice(0, 2)] ?? "deu", "eng"])];
  const worker = createWorker();
  const stop = () => worker.terminate();
  signal.addEventListener("abort", stop);
  try {
    const texts: string[] = [];
    const barcodes = new Set<string>();
    for (const [index, photo] of photos.entries()) {
      const drawing = await waitWithin(() => drawPhoto(photo), { signal });
      const request = { photo: takePixels(drawing), languages };
      const { text: read, codes } = await askWorker(worker, request, signal, (share) =>
        onProgress(Math.round(((index + share) / photos.length) * 100)),
      );
      const text = read
        .split("\n")
        .map((line) => mendAlphabet(line, language))
        .join("\n");
      for (const code of [...codes.filter(isValidGtin), ...findBarcodes(text)]) barcodes.add(plainGtin(code));
      texts.push(text);
    }
    onProgress(100);
    return { text: texts.join("\n\n").trim(), barcodes: [...barcodes] };
  } finally {
    signal.removeEventListener("abort", stop);
    stop();
  }
}

function takePixels(drawing: HTMLCanvasElement): ImageData {
  const pixels = drawing.getContext("2d")?.getImageData(0, 0, drawing.width, drawing.height);
  if (!pixels) throw new Error("Foto konnte nicht gelesen werden. Wähle ein Bild als JPEG, PNG oder WebP.");
  // Gives its memory back now, and not when somebody tidies up.
  drawing.width = 1;
  drawing.height = 1;
  return pixels;
}

type Result = Extract<RecognitionReply, { kind: "result" }>;

function askWorker(
  worker: Worker,
  request: RecognitionRequest,
  signal: AbortSignal,
  onProgress: (share: number) => void,
): Promise<Result> {
  // A worker that was ended never answers.
  return waitWithin(
    () =>
      new Promise<Result>((resolve, reject) => {
        const fail = () => reject(new Error("Die Fotos konnten nicht ausgewertet werden."));
        worker.onerror = fail;
        worker.onmessage = ({ data }: MessageEvent<RecognitionReply>) => {
          if (data.kind === "result") resolve(data);
          else if (data.kind === "fault") fail();
          else if (!signal.aborted) onProgress(data.share);
        };
        worker.postMessage(request, [request.photo.data.buffer]);
      }),
    { signal },
  );
}
