import { test } from "vitest";

/**
 * For what Windows lacks or does in its own way: links, the rights of files, shell scripts in place of tools, and paths
 * that begin with "/".
 */
export const linuxTest = test.skipIf(process.platform === "win32");
