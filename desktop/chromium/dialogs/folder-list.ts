import { readdir, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { CULTURES, type Language } from "../../../shared/languages";

export interface FolderEntry {
  name: string;
  isFolder: boolean;
  size: string;
  modified: string;
}

interface ListingOptions {
  language: Language;
  /** File endings without their dot; "*" or none stands for every file. */
  extensions: readonly string[];
  foldersOnly: boolean;
  hidden: boolean;
}

const STATUS_AT_ONCE = 64;
const UNITS = ["byte", "kilobyte", "megabyte", "gigabyte", "terabyte"] as const;

/** What a person can choose in a folder: folders first, then files, names as one reads and counts them. */
export async function listFolder(folder: string, options: ListingOptions): Promise<FolderEntry[]> {
  const names = (await readdir(folder)).filter((name) => options.hidden || !name.startsWith("."));
  const culture = CULTURES[options.language];
  const dates = new Intl.DateTimeFormat(culture, { dateStyle: "medium", timeStyle: "short" });
  const formatSize = sizeFormatter(culture);
  const entries: FolderEntry[] = [];
  for (let first = 0; first < names.length; first += STATUS_AT_ONCE) {
    const some = names.slice(first, first + STATUS_AT_ONCE).map(async (name) => {
      const status = await stat(join(folder, name)).catch(() => undefined);
      const isFolder = status?.isDirectory() === true;
      if (
        !isFolder &&
        !(status?.isFile() && !options.foldersOnly && matchesExtension(name, options.extensions))
      ) {
        return;
      }
      const size = isFolder ? "" : formatSize(status.size);
      entries.push({ name, isFolder, size, modified: dates.format(status.mtime) });
    });
    await Promise.all(some);
  }
  const collator = new Intl.Collator(culture, { numeric: true });
  return entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || collator.compare(a.name, b.name));
}

export function matchesExtension(name: string, extensions: readonly string[]): boolean {
  return (
    extensions.length === 0 ||
    extensions.some(
      (extension) => extension === "*" || name.toLowerCase().endsWith(`.${extension.toLowerCase()}`),
    )
  );
}

/** The folder itself, or the nearest one above it that exists. */
export async function nearestFolder(folder: string): Promise<string> {
  const status = await stat(folder).catch(() => undefined);
  const above = dirname(folder);
  return status?.isDirectory() || above === folder ? folder : nearestFolder(above);
}

/** Three digits say enough about a size: "812 MB", "1,25 GB". */
function sizeFormatter(culture: string): (bytes: number) => string {
  const formats = UNITS.map(
    (unit) => new Intl.NumberFormat(culture, { style: "unit", unit, maximumSignificantDigits: 3 }),
  );
  return (bytes) => {
    const step = Math.min(UNITS.length - 1, Math.floor(Math.log10(Math.max(1, bytes)) / 3));
    return (formats[step] as Intl.NumberFormat).format(bytes / 1000 ** step);
  };
}
