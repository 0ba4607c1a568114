/** The sample media that a person may try the program with. */
import { mediaKinds } from "../../records/kinds";
import type { MediaRecord } from "../../records/record";
import { demoKindCounts, isDemoExample } from "../../records/samples";
import { validateMediaRecord } from "../../records/validate";

/**
 * Both totals are compared exactly, so a data file with other contents needs new numbers here, and
 * in demoKindCounts if the kinds change.
 */
const EXAMPLES = 100;
const TRACKS = 1226;

/** Gives them as they are shipped, and fails unless they are exactly those. */
export async function loadDemoExamples(): Promise<MediaRecord[]> {
  // A failed request becomes undefined, so that it ends in the same message as an answer with an
  // error status such as 404.
  const answer = await fetch("./data/demo-examples.json").catch(() => undefined);
  if (!answer?.ok) throw new Error("Demobeispiele fehlen");
  const examples: unknown = await answer.json();
  if (!areDemoExamples(examples)) throw new Error("Ungültige Demobeispiele");
  return examples;
}

function areDemoExamples(value: unknown): value is MediaRecord[] {
  if (!Array.isArray(value) || value.length !== EXAMPLES) return false;
  // This comes before any field is read, since until then an entry may be anything, even null.
  if (!value.every((example) => validateMediaRecord(example).length === 0)) return false;
  const examples: readonly MediaRecord[] = value;
  // An id used twice leaves 99 in the set. The discogs_id has to be null, not just missing,
  // whereas identifiers may be missing or an empty list.
  return (
    new Set(examples.map(({ id }) => id)).size === EXAMPLES &&
    examples.every(
      (example) =>
        isDemoExample(example) &&
        example.discogs_id === null &&
        example.cover === "" &&
        !example.identifiers?.length,
    ) &&
    mediaKinds.every(
      (kind) => examples.filter((example) => example.kind === kind).length === demoKindCounts[kind],
    ) &&
    examples.reduce((sum, { tracks }) => sum + tracks.length, 0) === TRACKS
  );
}
