/** The preferences in the page's local storage. */

import { type AppPreferences, normalizePreferences } from "../../../records/settings/preferences";
import { objectOf } from "../../../shared/json";
import { readStored } from "../base/storage";

export const PREFERENCES_KEY = "kf-preferences";

/** The stored preferences, complete whatever is stored. */
export function readPreferences(): AppPreferences {
  return normalizePreferences(parsePreferences(readStored(PREFERENCES_KEY)));
}

/** What a stored text holds; nothing when it can't be read. */
export function parsePreferences(text: string | null): Record<string, unknown> {
  try {
    return objectOf(JSON.parse(text ?? ""));
  } catch {
    return {};
  }
}
