/** Follows files that their owner moved: a prepared list tells the new paths. */
import { stat } from "node:fs/promises";
import { readFileBounded } from "../host/files/read-bounded";
import { sha256Hex } from "../host/files/sha256";
import { isWholeNumber } from "../shared/checks";
import { errorCode } from "../shared/errors";
import { objectOf } from "../shared/json";
import type { PathRoutesResult } from "./extensions";
import type { Library } from "./library";
import { isRelative } from "./paths";
import { sleepTurn, visitInTurns } from "./values";

const FORMATS: readonly unknown[] = ["DIZ-PRIVATE-PATH-INDEX-1970", "ZUZ-PRIVATE-PATH-INDEX-1970"];
const LARGEST_FILE = 32 * 1024 * 1024;
const MOST_ROUTES = 100_000;

export function createPreparedRoutes({ catalogue }: Pick<Library, "catalogue">) {
  /** Moves the record's files of the route's name and size, wherever they lie. */
  function follow(route: unknown, result: PathRoutesResult): void {
    const { id, relativePath, size } = objectOf(route);
    const record = typeof id === "string" ? catalogue.records.get(id) : undefined;
    if (!record || !isWholeNumber(size, 1) || !isRelative(relativePath)) return;
    for (const location of record.locations) {
      const isMeant =
        !location.superseded &&
        location.size === size &&
        fileName(location.relativePath) === fileName(relativePath);
      if (!isMeant) continue;
      result.matched++;
      if (location.relativePath === relativePath) continue;
      location.previousRelativePath1970 = location.relativePath;
      Object.assign(location, { relativePath, scanned: false, available: undefined, mtimeMs: null });
      result.changed++;
    }
  }

  return async function applyPreparedRoutes1970(
    files: readonly string[],
    previousDigest: string,
  ): Promise<PathRoutesResult> {
    const result = { digest: previousDigest, changed: 0, matched: 0 };
    const bytes = await readFirst(files);
    const digest = bytes && sha256Hex(bytes);
    if (!digest || digest === previousDigest) return result;
    const content: unknown = JSON.parse(bytes.toString());
    const { format, routes } = objectOf(content);
    if (!FORMATS.includes(format) || !Array.isArray(routes) || routes.length > MOST_ROUTES) {
      throw new Error("Invalid prepared music routes");
    }
    await visitInTurns(routes, sleepTurn, (route) => follow(route, result));
    return { ...result, digest };
  };
}

async function readFirst(files: readonly string[]): Promise<Buffer | undefined> {
  for (const file of files) {
    const status = await stat(file).catch((error) => {
      if (errorCode(error) !== "ENOENT") throw error;
    });
    if (status?.isFile() && status.size <= LARGEST_FILE) return readFileBounded(file, LARGEST_FILE);
  }
  return undefined;
}

function fileName(path: string): string | undefined {
  return path.split(/[\\/]/).pop()?.toLowerCase();
}
