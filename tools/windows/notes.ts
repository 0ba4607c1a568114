/**
 * What the tests have shown so far, noted file by file: the next start can go on with what is left, whatever ended this
 * one.
 */
import { appendFileSync, existsSync, readFileSync, writeFileSync } from "node:fs";

export interface Outcome {
  readonly passed: number;
  readonly skipped: number;
  /** The names of these tests. */
  readonly failed: readonly string[];
}

/** Holds until the file has ended, and so for one that never does. */
export const UNFINISHED: Outcome = { passed: 0, skipped: 0, failed: ["did not come to its end"] };

/** Notes of other sources say nothing about these. */
export function openNotes(notes: string, sources: string): void {
  const isSame = existsSync(notes) && readFileSync(notes, "utf8").startsWith(`${sources}\n`);
  if (!isSame) writeFileSync(notes, `${sources}\n`);
}

/** Without an outcome the file is still to come. */
export function note(notes: string, file: string, outcome?: Outcome): void {
  // What was being written when the machine stopped has a line of its own.
  appendFileSync(notes, `\n${JSON.stringify({ file, outcome })}`);
}

export function readOutcomes(notes: string): ReadonlyMap<string, Outcome | undefined> {
  const outcomes = new Map<string, Outcome | undefined>();
  for (const line of readFileSync(notes, "utf8").split("\n").slice(1)) {
    try {
      const { file, outcome } = JSON.parse(line);
      outcomes.set(file, outcome);
    } catch {
      // Empty, or cut off.
    }
  }
  return outcomes;
}
