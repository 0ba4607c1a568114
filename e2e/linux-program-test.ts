import { test } from "vitest";

/** For what no Windows program under Wine can show: the desktop of this system, and its other processes. */
export const linuxProgramTest = test.skipIf(process.env.KLANGFACH_TEST_WINDOWS !== undefined);
