/** The preferences that the screens show: stored with each change, and applied to the page. */

import type { AppPreferences } from "../../../records/settings/preferences";
import { writeStored } from "../base/storage";
import { showAppearance } from "../preferences/appearance";
import { broadcastHeaderSettings1950 } from "../preferences/header-settings";
import { PREFERENCES_KEY } from "../preferences/stored-preferences";
import type { Root } from "./types";

const NOT_STORED = "Die Einstellungen konnten nicht gespeichert werden.";

export function createPreferences(root: Root) {
  // What an older version stored stays as it is until something changes.
  let written = JSON.stringify(root.state.get().preferences);
  let applied: AppPreferences | undefined;

  const savePreference: Root["savePreference"] = (name, value) => {
    const preferences = { ...root.state.get().preferences, [name]: value };
    const text = JSON.stringify(preferences);
    if (!writeStored(PREFERENCES_KEY, text)) {
      root.showError(NOT_STORED);
      return false;
    }
    written = text;
    root.state.set({ preferences });
    return true;
  };

  /** To be asked whenever the state changed; preferences may also come from outside, such as a restored backup. */
  function applyPreferences(): void {
    const { preferences } = root.state.get();
    if (preferences === applied) return;
    applied = preferences;
    const text = JSON.stringify(preferences);
    if (text !== written) {
      written = text;
      if (!writeStored(PREFERENCES_KEY, text)) root.showError(NOT_STORED);
    }
    showAppearance(document.documentElement, preferences);
    broadcastHeaderSettings1950(preferences);
  }

  return { savePreference, applyPreferences };
}
