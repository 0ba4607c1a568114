import { errorMessage } from "../../../shared/errors";
import type { Language } from "../../../shared/languages";
import { translationIn } from "../../texts/read";
import { translateChain } from "../../texts/translate";
import { updateFailureBeginnings } from "../../texts/update-failures";

/** What the host says of a failed update, in the language of the interface. */
export function updateFailureText(language: Language, error: unknown): string {
  const message = errorMessage(error);
  const start = [...updateFailureBeginnings.keys()].find((beginning) => message.startsWith(beginning));
  if (start === undefined) return translateChain(language, message);
  return (translationIn(updateFailureBeginnings, language, start) ?? start) + message.slice(start.length);
}
