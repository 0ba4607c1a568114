/** What a long task is doing, as the page tells it. */
const phaseKeys = [
  [/^verifying$/, "phaseVerify"],
  [/^initializing$/, "phaseInitialize"],
  [/^seed$/, "phaseSeed"],
  [/discover|walk/, "phaseDiscover"],
  [/meta/, "phaseMetadata"],
  [/hash/, "phaseHash"],
  [/cancel/, "phaseCancelled"],
  [/done|complete/, "phaseDone"],
] as const;

/** The key of its text. */
export function phaseKey(phase: string): string {
  const lower = phase.toLowerCase();
  return phaseKeys.find(([pattern]) => pattern.test(lower))?.[1] ?? "phaseScan";
}
