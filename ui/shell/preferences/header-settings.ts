/** What the display window needs of the preferences: it has no host of its own, so the main window sends them to it. */

import type { Advertisement } from "../../../records/settings/advertisement";
import { type AppPreferences, normalizePreferences } from "../../../records/settings/preferences";
import type { BlackInk, ThemeName } from "../../../records/settings/theme-names";
import { isPlainRecord } from "../../../shared/json";
import { isLanguage, type Language } from "../../../shared/languages";
import { SPECTRUM_CHANNEL, type SpectrumMessage } from "../../../shared/spectrum";
import { readStored } from "../base/storage";
import { showAppearance } from "./appearance";
import { PREFERENCES_KEY, parsePreferences } from "./stored-preferences";

export interface HeaderSettings1950 {
  language: Language;
  advertisement: Advertisement;
  theme: ThemeName;
  blackInk: BlackInk;
  fieldNumbers: boolean;
}

declare global {
  interface WindowEventMap {
    "kf-header-settings1950": CustomEvent<HeaderSettings1950>;
  }
}

export function normalizeHeaderSettings1950(preferences: unknown): HeaderSettings1950 {
  const { blackInk, fieldNumbers, headerAdvertisement, lang, theme } = normalizePreferences(preferences);
  return { language: lang, advertisement: headerAdvertisement, theme, blackInk, fieldNumbers };
}

/** Tells this page and the display window what was set. */
export function broadcastHeaderSettings1950(preferences: AppPreferences): void {
  const settings = normalizeHeaderSettings1950(preferences);
  window.dispatchEvent(new CustomEvent("kf-header-settings1950", { detail: settings }));
  if (typeof BroadcastChannel === "undefined") return;
  const channel = new BroadcastChannel(SPECTRUM_CHANNEL);
  channel.postMessage({ kind: "settings1950", settings } satisfies SpectrumMessage<HeaderSettings1950>);
  channel.close();
}

/** Takes settings of the main window over in the display window. */
export function applyHeaderSettings1950(value: unknown): void {
  if (!isPlainRecord(value) || !isLanguage(value.language)) return;
  const { advertisement, blackInk, fieldNumbers, language, theme } = value;
  const preferences = { lang: language, headerAdvertisement: advertisement, theme, blackInk, fieldNumbers };
  const settings = normalizeHeaderSettings1950(preferences);
  showHeaderSettings(settings);
  window.dispatchEvent(new CustomEvent("kf-header-settings1950", { detail: settings }));
}

export function showHeaderSettings({ language, ...settings }: HeaderSettings1950): void {
  showAppearance(document.documentElement, { ...settings, lang: language });
}

/** What the display window starts with: the stored preferences, over the language of its address. */
export function readWindowPreferences1605(): HeaderSettings1950 {
  const lang = new URLSearchParams(location.search).get("lang");
  return normalizeHeaderSettings1950({ lang, ...parsePreferences(readStored(PREFERENCES_KEY)) });
}
