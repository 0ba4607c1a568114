import type { MediaKind } from "./kinds";
import type { MediaRecord } from "./record";

/** How many media of each kind the shipped sample data holds. */
export const demoKindCounts: Readonly<Record<MediaKind, number>> = {
  CD: 20,
  Schallplatte: 18,
  VC: 1,
  MC: 20,
  TB: 20,
  MD: 20,
  Buch: 1,
};

const ABOUT_SAMPLES = "Fiktives Testmedium: Interpreten und Titel sind frei erfunden.";

/**
 * The notes with their last sentence in the reader's language: it says what the German anecdote before it is. They are
 * stored alike everywhere, so that two computers don't differ in them.
 */
export function readableNotes(record: MediaRecord, translateText: (german: string) => string): string {
  return isDemoExample(record) ? record.notes.replace(ABOUT_SAMPLES, translateText) : record.notes;
}

/** Whether a medium belongs to the shipped sample data; one that the user edited still does. */
export function isDemoExample(record: MediaRecord): boolean {
  return (
    record.demoDataset === "klangfach-public-demo" &&
    record.demoVersion === 1 &&
    /^kf-demo-v1-(?:0(?!00)\d\d|100)$/.test(record.id)
  );
}

export function countDemoExamples(records: readonly MediaRecord[]): number {
  return records.filter(isDemoExample).length;
}

export function withoutDemoExamples(records: readonly MediaRecord[]): MediaRecord[] {
  return records.filter((record) => !isDemoExample(record));
}
