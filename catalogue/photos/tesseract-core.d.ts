/** The text recognition's own program, as far as it is used here. */
declare module "tesseract.js-core/tesseract-core-simd-lstm.js" {
  interface TesseractApi {
    /** 0 when all models are there. */
    Init(dataPath: null, languages: string, engine: number): number;
    SetVariable(name: string, value: string): void;
    /** Takes the picture in `/input`, turned by radians; 1 when it can't be read. */
    SetImageFile(orientation: number, angle: number): number;
    FindLines(): void;
    /** How much the lines found slope, in radians. */
    GetGradient(): number;
    Recognize(monitor: null): number;
    /** A table with a row for each word. */
    GetTSVText(page: number): string;
  }

  interface TesseractCore {
    FS: { writeFile(path: string, bytes: Uint8Array): void };
    TessBaseAPI: new () => TesseractApi;
  }

  export default function createTesseractCore(options: {
    locateFile(name: string): string;
    print?(line: string): void;
    printErr?(line: string): void;
    TesseractProgress(percent: number): void;
  }): Promise<TesseractCore>;
}
