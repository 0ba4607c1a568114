/** The width of a text in one font, in pixels. */
export type Measure = (text: string) => number;

const DEFAULT_FONT = "12px Arial";
const WIDE = 0.84;
const NARROW = 0.27;
const USUAL = 0.53;

let context: CanvasRenderingContext2D | undefined;

/** An estimate for when nothing can be drawn. */
export function fallbackMeasure(text: string, size = 12): number {
  let width = 0;
  for (const letter of text) {
    width += /[MW@]/.test(letter) ? WIDE : /[il.,:! '’]/.test(letter) ? NARROW : USUAL;
  }
  return width * size;
}

/** Measures in a font such as "12px Arial". All fonts share one drawing context. */
export function browserMeasure(font = DEFAULT_FONT): Measure {
  const drawing = openContext();
  if (!drawing) {
    const size = Number(/([\d.]+)px/.exec(font)?.[1] ?? Number.parseFloat(font)) || 12;
    return (text) => fallbackMeasure(text, size);
  }
  return (text) => {
    drawing.font = font;
    return drawing.measureText(text).width;
  };
}

function openContext(): CanvasRenderingContext2D | undefined {
  try {
    context ??= document.createElement("canvas").getContext("2d") ?? undefined;
  } catch {
    // The next call tries again.
  }
  return context;
}
