/** The interface's share in what the whole program says of failed updates. */
import { programFailureBeginnings, programFailures } from "../shared/program-failures";
import { defineTexts, type TextRow } from "./define";

const rows = (failures: typeof programFailures) =>
  failures.flatMap(({ advice, texts, messages }) => [
    ...messages.map((message): TextRow => [message, ...texts]),
    ...(advice ? [advice] : []),
  ]);

export const updateFailureTexts = defineTexts(rows(programFailures));
/** Some of their advice is the same. */
export const updateFailureBeginnings = defineTexts(
  rows(programFailureBeginnings).filter(([german]) => !updateFailureTexts.has(german)),
);
