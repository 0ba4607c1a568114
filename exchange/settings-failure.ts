import { settingsNames } from "../shared/data-names";
import { errorCode } from "../shared/errors";
import type { Language } from "../shared/languages";
import { damagedSettingsTexts } from "../texts/damaged-settings";
import { keyedText } from "../texts/read";
import { cloudBridgeAvailable } from "../ui/shell/base/cloud-requests";

const SETTINGS_FILE = `Daten\\Einstellungen\\${settingsNames.cloudFolder}`;

/** What to do when the host is there, but its service couldn't start: the phone's page needs the same one. */
export function settingsFailure(error: unknown, lang: Language): string | undefined {
  if (!cloudBridgeAvailable() || errorCode(error) !== "unavailable") return undefined;
  return keyedText(damagedSettingsTexts, lang, "settings", { file: SETTINGS_FILE });
}
