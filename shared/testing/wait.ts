/** Waiting in tests: a busy machine may need seconds for what else takes a moment. */
import { vi } from "vitest";

const timeout = 30_000;

/** Until the check throws no more. */
export function waitFor<Result>(check: () => Result | Promise<Result>): Promise<Result> {
  return vi.waitFor(check, { timeout });
}

/** Until the condition gives something truthy. */
export function waitUntil<Result>(condition: () => Result | Promise<Result>) {
  return vi.waitUntil(condition, { timeout });
}
