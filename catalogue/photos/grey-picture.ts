/** Pictures without colours, which is all that reading them takes. */
export interface GreyPicture {
  readonly width: number;
  readonly height: number;
  /** A byte for each pixel, row by row. */
  readonly pixels: Uint8ClampedArray;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** As bright as most barcodes' ground. */
const PAPER = 230;

export function toGrey({ width, height, data }: ImageData): GreyPicture {
  const pixels = new Uint8ClampedArray(width * height);
  for (let place = 0, pixel = 0; place < pixels.length; place++, pixel += 4) {
    const [red = 0, green = 0, blue = 0] = [data[pixel], data[pixel + 1], data[pixel + 2]];
    pixels[place] = (red * 77 + green * 150 + blue * 29) >> 8;
  }
  return { width, height, pixels };
}

/** Sets every pixel off from those around it: thin bars that ran into each other come apart. */
export function sharpen({ width, height, pixels }: GreyPicture): GreyPicture {
  const sharp = new Uint8ClampedArray(pixels.length);
  for (let place = 0; place < pixels.length; place++) {
    const own = pixels[place] ?? 0;
    const beside = (pixels[place - 1] ?? own) + (pixels[place + 1] ?? own);
    const across = (pixels[place - width] ?? own) + (pixels[place + width] ?? own);
    sharp[place] = 5 * own - beside - across;
  }
  return { width, height, pixels: sharp };
}

/** Paints over the bars of a barcode: beside little text they pass for most of the page, and nothing is read. */
export function coverBars({ width, height, pixels }: GreyPicture, corners: readonly Point[]): void {
  const [left, right] = [Math.min(...corners.map(({ x }) => x)), Math.max(...corners.map(({ x }) => x))];
  const [top, bottom] = [Math.min(...corners.map(({ y }) => y)), Math.max(...corners.map(({ y }) => y))];
  for (let y = Math.max(0, Math.floor(top)); y <= Math.min(height - 1, bottom); y++) {
    pixels.fill(
      PAPER,
      y * width + Math.max(0, Math.floor(left)),
      y * width + Math.min(width, Math.ceil(right)),
    );
  }
}

/** The picture in the plainest file format that there is: a line of text, then the pixels. */
export function encodeGrey({ width, height, pixels }: GreyPicture): Uint8Array<ArrayBuffer> {
  const head = new TextEncoder().encode(`P5\n${width} ${height}\n255\n`);
  const file = new Uint8Array(head.length + pixels.length);
  file.set(head);
  file.set(pixels, head.length);
  return file;
}
