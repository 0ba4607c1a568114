import { errorMessage } from "../../../shared/errors";
import type { Language } from "../../../shared/languages";
import { failureInWords } from "../../../shared/program-failures";
import { translateChain } from "../../../texts/translate";

/** What the host says of a failed update, in the language of the interface. */
export function updateFailureText(language: Language, error: unknown): string {
  const message = errorMessage(error);
  const words = failureInWords(language, message);
  return words === message ? translateChain(language, message) : words;
}
