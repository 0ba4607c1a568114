import { realpath, stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { pathInside } from "./files/plain-path";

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

/** Whether an address is the program's own page, the only one that the bridge listens to. */
export function isTrustedAppUrl(value: string): boolean {
  if (!URL.canParse(value)) return false;
  const { protocol, host, username, password, pathname, search } = new URL(value);
  return (
    protocol === "app:" &&
    host === "klangfach" &&
    username === "" &&
    password === "" &&
    pathname === "/index.html" &&
    search === ""
  );
}

/** The file of the interface folder behind an address, with its links resolved. */
export async function assetPath(interfaceFolder: string, address: string): Promise<string> {
  const url = new URL(address);
  if (url.protocol !== "app:" || url.host !== "klangfach" || url.username !== "" || url.password !== "") {
    throw new Error("Unknown origin");
  }
  const path = url.pathname === "/" ? "/index.html" : decodeURIComponent(url.pathname);
  if (path.includes("\0") || path.includes("\\")) throw new Error("Invalid path");
  const root = await realpath(interfaceFolder);
  const file = await realpath(join(root, path));
  if (pathInside(root, file) === undefined) throw new Error("Path outside assets");
  if (!(await stat(file)).isFile()) throw new Error("Not a file");
  return file;
}
