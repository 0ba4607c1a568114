/** One file with the licences of all that others have written and the program carries within itself. */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Metafile } from "esbuild";

export const LICENCES = "licences.txt";
const LICENCE_FILE = /^(licen[cs]e|copying|notice)/i;
const LINE = "=".repeat(80);

/** For packages that only name it. */
const NAMED: Readonly<Record<string, string>> = {
  ISC: `Permission to use, copy, modify, and/or distribute this software for any
purpose with or without fee is hereby granted, provided that the above
copyright notice and this permission notice appear in all copies.

THE SOFTWARE IS PROVIDED "AS IS" AND THE AUTHOR DISCLAIMS ALL WARRANTIES WITH
REGARD TO THIS SOFTWARE INCLUDING ALL IMPLIED WARRANTIES OF MERCHANTABILITY AND
FITNESS. IN NO EVENT SHALL THE AUTHOR BE LIABLE FOR ANY SPECIAL, DIRECT,
INDIRECT, OR CONSEQUENTIAL DAMAGES OR ANY DAMAGES WHATSOEVER RESULTING FROM LOSS
OF USE, DATA OR PROFITS, WHETHER IN AN ACTION OF CONTRACT, NEGLIGENCE OR OTHER
TORTIOUS ACTION, ARISING OUT OF OR IN CONNECTION WITH THE USE OR PERFORMANCE OF
THIS SOFTWARE.`,
};

export interface Licence {
  /** What it is for, as "react 19.3.1 (MIT)". */
  readonly part: string;
  readonly text: string;
}

/** Of all packages that went into bundles. */
export function licencesOf(bundles: readonly Metafile[], folder: string): Licence[] {
  const files = bundles.flatMap(({ inputs }) => Object.keys(inputs));
  const packages = files.flatMap((path) => /^.*node_modules\/(?:@[^/]+\/)?[^/]+/.exec(path)?.[0] ?? []);
  return [...new Set(packages)].map((path) => licenceOf(join(folder, path)));
}

export function licenceOf(folder: string): Licence {
  const { author, license, name, version } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  const texts = readdirSync(folder)
    .filter((file) => LICENCE_FILE.test(file))
    .map((file) => readFileSync(join(folder, file), "utf8").trim());
  const named = NAMED[license];
  if (texts.length === 0 && !named)
    throw new Error(`${name} has no licence that is known here (${license}).`);
  const text = texts.length > 0 ? texts.join("\n\n") : `Copyright ${author?.name ?? author}\n\n${named}`;
  return { part: `${name} ${version} (${license})`, text };
}

/** A licence that many programs share, as Debian keeps it. */
export function commonLicence(name: string): string {
  const file = join("/usr/share/common-licenses", name);
  if (!existsSync(file)) throw new Error(`A release needs ${file}.`);
  return readFileSync(file, "utf8").trim();
}

/** What is compiled into the program that reads photos, and the Debian packages that hold the same. */
const PHOTO_READER: Readonly<Record<string, RegExp>> = {
  giflib: /^libgif\d/,
  leptonica: /^(liblept|libleptonica)\d/,
  libjpeg: /^libjpeg\d/,
  libpng: /^libpng\d/,
  libtiff: /^libtiff\d/,
  libwebp: /^libwebp\d/,
  zlib: /^zlib1/,
};

/** Of the photo reader's parts, and of what it has learned of eight languages. */
export function photoReaderLicences(): Licence[] {
  const apache = commonLicence("Apache-2.0");
  return [
    ...Object.entries(PHOTO_READER).map(([part, name]) => ({ part, text: debianLicence(name) })),
    { part: "tessdata_fast (Apache-2.0)", text: `${debianLicence(/^tesseract-ocr-eng$/)}\n\n\n${apache}` },
    { part: "zxing-cpp (Apache-2.0)", text: apache },
  ];
}

function debianLicence(name: RegExp): string {
  const documents = "/usr/share/doc";
  const found = readdirSync(documents).find((folder) => name.test(folder));
  const file = join(documents, found ?? "", "copyright");
  if (!found || !existsSync(file)) throw new Error(`A release needs the licence of ${name} in ${documents}.`);
  return readFileSync(file, "utf8").trim();
}

export function licenceText(licences: readonly Licence[]): string {
  return [...licences]
    .sort((a, b) => (a.part < b.part ? -1 : 1))
    .map(({ part, text }) => `${LINE}\n${part}\n${LINE}\n\n${text}\n\n`)
    .join("");
}
