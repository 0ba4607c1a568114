import { test } from "vitest";

const isWindows = process.platform === "win32";

/**
 * For what Windows lacks or does in its own way: links, the rights of files, shell scripts in place of tools, and paths
 * that begin with "/".
 */
export const linuxTest = test.skipIf(isWindows);

/** The cases of a table that are for Linux only. */
export const linuxCases = <Case>(...cases: Case[]): Case[] => (isWindows ? [] : cases);

/** What `mode` tells of a file that only its owner may read. Windows has other means for that. */
export const PRIVATE_MODE = isWindows ? 0o666 : 0o600;
