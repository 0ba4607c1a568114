import { stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { isLanguage } from "../shared/languages";
import { pathInside } from "./files/plain-path";
import { realPath } from "./files/real-path";

const MIME_TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".png": "image/png",
  ".webp": "image/webp",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".svg": "image/svg+xml",
  ".pdf": "application/pdf",
  ".woff2": "font/woff2",
  ".ico": "image/x-icon",
  ".txt": "text/plain; charset=utf-8",
  ".wav": "audio/wav",
  ".mp3": "audio/mpeg",
  ".wasm": "application/wasm",
  ".gz": "application/gzip",
};

export function mimeFor(path: string): string {
  return MIME_TYPES[extname(path).toLowerCase()] ?? "application/octet-stream";
}

/** The parsed address when it is one of the program's own, without user, password or port. */
export function appUrl(address: string): URL | undefined {
  if (!URL.canParse(address)) return undefined;
  const url = new URL(address);
  const isOwn =
    url.protocol === "app:" && url.host === "klangfach" && url.username === "" && url.password === "";
  return isOwn ? url : undefined;
}

/** Whether an address is the program's own page, the only one that the bridge listens to. */
export function isTrustedAppUrl(address: string): boolean {
  const url = appUrl(address);
  return url?.pathname === "/index.html" && url.search === "";
}

/** Whether an address is the page of the spectrum window, which may switch full screen and close that window. */
export function isSpectrumUrl1605(address: string): boolean {
  const url = appUrl(address);
  return (
    url?.pathname === "/index.html" &&
    url.searchParams.size === 2 &&
    url.searchParams.get("spectrum1605") === "1" &&
    isLanguage(url.searchParams.get("lang"))
  );
}

/** The file of the interface folder behind an address, with its links resolved. */
export async function assetPath(interfaceFolder: string, address: string): Promise<string> {
  const url = appUrl(address);
  if (!url) throw new Error("Unknown origin");
  const path = url.pathname === "/" ? "/index.html" : decodeURIComponent(url.pathname);
  if (path.includes("\0") || path.includes("\\")) throw new Error("Invalid path");
  const root = await realPath(interfaceFolder);
  const file = await realPath(join(root, path));
  if (pathInside(root, file) === undefined) throw new Error("Path outside assets");
  if (!(await stat(file)).isFile()) throw new Error("Not a file");
  return file;
}
