import { realpath } from "node:fs";
import { realpath as askSystem } from "node:fs/promises";
import { promisify } from "node:util";

const resolveLinks = promisify(realpath);

/**
 * A path with its links resolved. Windows itself can't tell it for drives that it doesn't manage, as programs for
 * encrypted or remote folders make them; there Node looks for links step by step.
 */
export async function realPath(path: string, ask = askSystem as (path: string) => Promise<string>) {
  return ask(path).catch(() => resolveLinks(path));
}
