import { settingsNames } from "../../shared/data-names";
import { errorCode } from "../../shared/errors";
import type { Language } from "../../shared/languages";
import { damagedSettingsTexts } from "../../texts/damaged-settings";
import { discogsOnlineTexts } from "../../texts/discogs-online";
import { keyedText } from "../../texts/read";
import { discogsAvailable } from "../../ui/shell/base/discogs-requests";

const UNTOLD_WAIT_SECONDS = 60;
const SETTINGS_FILE = `Daten\\Einstellungen\\${settingsNames.discogs}`;

/** Whatever else goes wrong lies between here and Discogs. */
const texts: Readonly<Record<string, string>> = {
  unavailable: "unavailable",
  bad_request: "errorBad",
  auth_required: "errorAuth",
  invalid_token: "errorToken",
  token_storage: "errorTokenStorage",
  username_mismatch: "errorUser",
  invalid_release: "errorRelease",
  invalid_url: "errorRelease",
  bad_response: "errorRelease",
  invalid_image: "errorImage",
  cache_io: "errorCache",
  closed: "errorTimeout",
  timeout: "errorTimeout",
};

export function discogsErrorText(language: Language, error: unknown): string {
  const code = errorCode(error) ?? "";
  if (code === "rate_limit") {
    return keyedText(discogsOnlineTexts, language, "errorRate", { seconds: secondsToWait(error) });
  }
  // The host is there, so the service could not start.
  if (code === "unavailable" && discogsAvailable()) {
    return keyedText(damagedSettingsTexts, language, "settings", { file: SETTINGS_FILE });
  }
  const key = Object.hasOwn(texts, code) ? texts[code] : undefined;
  return keyedText(discogsOnlineTexts, language, key ?? "errorNetwork");
}

/** How long Discogs wants to be left alone. */
export function secondsToWait(error: unknown): number {
  const { retryAfterSeconds = 0 } = (error ?? {}) as { retryAfterSeconds?: number };
  return Math.ceil(retryAfterSeconds) || UNTOLD_WAIT_SECONDS;
}
