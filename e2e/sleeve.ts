/** Makes photos of record sleeves as people take them: a little tilted, not quite sharp, with a table around. */
import sharp from "sharp";

export interface Sleeve {
  artist: string;
  title: string;
  songs: readonly (readonly [title: string, duration: string])[];
  /** An article number of 13 digits, printed as a barcode. */
  ean: string;
  /** Of the sleeve's 2000; on a single, which has little text, it takes up much of the back. */
  barcodeWidth?: number;
  colours: readonly [paper: string, ink: string];
}

const SIDE = 2000;

export async function photographSleeve(sleeve: Sleeve): Promise<Buffer> {
  const { artist, title, songs, ean, barcodeWidth = 320, colours } = sleeve;
  const [paper, ink] = colours;
  const line = (text: string, x: number, y: number, size: number, anchor = "start") =>
    `<text x="${x}" y="${y}" font-size="${size}" text-anchor="${anchor}">${text}</text>`;
  const rows = songs.map(([song, duration], place) => {
    const y = 560 + place * 90;
    return line(`${place + 1}. ${song}`, 120, y, 56) + line(duration, SIDE - 120, y, 56, "end");
  });
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}">
    <rect width="100%" height="100%" fill="${paper}"/>
    <g font-family="Liberation Sans" fill="${ink}">
      ${line(artist, 120, 200, 84)}${line(title, 120, 340, 120)}${rows.join("")}
    </g>
    <svg x="${SIDE - 120 - barcodeWidth}" y="${SIDE - 120 - 0.6 * barcodeWidth}" width="${barcodeWidth}"
      height="${0.6 * barcodeWidth}" viewBox="-10 -4 115 69">
      <rect x="-10" y="-4" width="115" height="69" fill="#fff"/>${drawBars(ean)}${drawDigits(ean)}
    </svg>
  </svg>`;
  const printed = await sharp(Buffer.from(drawing)).png().toBuffer();
  const tilted = await sharp(printed).rotate(2, { background: "#6b5a48" }).toBuffer();
  return sharp(tilted).blur(1.2).modulate({ brightness: 0.92 }).jpeg({ quality: 80 }).toBuffer();
}

/** They stand below their bars, the first one alone. */
function drawDigits(ean: string): string {
  const group = (digits: string, x: number) => `<text x="${x}" y="60">${digits}</text>`;
  const groups = group(ean.slice(0, 1), -9) + group(ean.slice(1, 7), 4) + group(ean.slice(7), 51);
  return `<g font-family="Liberation Sans" font-size="11" letter-spacing="1">${groups}</g>`;
}

/** The bars of the digits 0 to 9 in the left half; the right half has them in the negative. */
const BARS = "0001101 0011001 0010011 0111101 0100011 0110001 0101111 0111011 0110111 0001011".split(" ");
/** The first digit has no bars: it shows by which of the next six are mirrored negatives. */
const MIRRORED = "000000 001011 001101 001110 010011 011001 011100 010101 010110 011010".split(" ");

function drawBars(ean: string): string {
  const [first = 0, ...digits] = [...ean].map(Number);
  const negative = (bars: string) => bars.replace(/./g, (bar) => (bar === "1" ? "0" : "1"));
  const bars = digits.map((digit, place) => {
    const own = BARS[digit] ?? "";
    if (place >= 6) return negative(own);
    return MIRRORED[first]?.[place] === "1" ? [...negative(own)].reverse().join("") : own;
  });
  const all = `101${bars.slice(0, 6).join("")}01010${bars.slice(6).join("")}101`;
  return [...all].map((bar, x) => (bar === "1" ? `<rect x="${x}" width="1.02" height="50"/>` : "")).join("");
}
