/** Which paths a program update may carry. Paths have "/" between their parts. */
import { CodedError } from "../shared/errors";

/** The interface's files, relative to the program folder. */
export const WEB_FOLDER = "resources/app/web/";
/** The program folder inside a package. */
export const PACKAGE_FOLDER = "Klangfach/";

const LONGEST_PATH = 32_760;
const LONGEST_PART = 255;
const DEVICE_NAME = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[1-9¹²³])(\.|$)/i;

/** Whether Windows takes a name for one of its devices, whatever ending it has. */
export function isDeviceName(name: string): boolean {
  return DEVICE_NAME.test(name);
}

function isSafePart(part: string): boolean {
  return (
    part !== "" &&
    part !== "." &&
    part !== ".." &&
    part.length <= LONGEST_PART &&
    !/[<>"|?*\u0000-\u001f]/.test(part) &&
    !/[. ]$/.test(part) &&
    !isDeviceName(part)
  );
}

/** Gives back a relative path that names the same file on every system and can't leave its folder. */
export function safeRelative(name: unknown): string {
  const safe =
    typeof name === "string" &&
    name.length <= LONGEST_PATH &&
    !/[\\:]/.test(name) &&
    name === name.normalize("NFC") &&
    name.split("/").every(isSafePart);
  if (!safe) throw new CodedError("update_path", "Unsicherer Dateipfad im Update");
  return name;
}

const USER_FOLDER = /(^|\/)(daten|profil|appdata|local storage|indexeddb)(\/|$)/i;
const PRIVATE_PART = /(^|\/)\.?private[-_]/i;
const USER_FILE = /(^|\/)(kf-discogs-v1|kf-cloud-v1|music-device-1500|music-library-1500)\.json$/i;
const SECRET_FILE = /(^|\/)(credentials?|secrets?|tokens?|(access|refresh)[-_]token)([._-][^/]*)?\.json$/i;
const KEY_STORE = /\.(jks|keystore|p12|pem)$/i;
const USER_COVERS = [
  `${PACKAGE_FOLDER}${WEB_FOLDER}data/releases/`,
  `${PACKAGE_FOLDER}${WEB_FOLDER}data/covers/`,
];

/** Whether a path, seen from the package's root folder, is somebody's data and never part of a program. */
export function forbidden(name: string): boolean {
  return (
    [USER_FOLDER, PRIVATE_PART, USER_FILE, SECRET_FILE, KEY_STORE].some((rule) => rule.test(name)) ||
    USER_COVERS.some((folder) => name.startsWith(folder))
  );
}
