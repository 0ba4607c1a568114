/** Which prepared collection a private build installs at its first start. */
import { lstatSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { plainPath1501 } from "../host/files/plain-path";
import { isWholeNumber } from "../shared/checks";
import { CodedError, errorCode } from "../shared/errors";
import { WEB_FOLDER } from "./package-paths";

export const SIDECAR = "Daten/private-startup-1501.json";
const STARTUP_SCRIPT = `${WEB_FOLDER}startup-config1501.js`;

/** The prepared data of a private build, relative to the program folder. */
export const PRIVATE_FILES: readonly string[] = [
  `${WEB_FOLDER}data/private-collection-seed-1210.json`,
  `${WEB_FOLDER}data/private-music-seed-1500.json`,
  `${WEB_FOLDER}data/private-language-rules-1501.json`,
];

const MOST_BYTES = 16_384;
const ID = /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/;
const URL_TEXT = /^(\.\/)?data\/[A-Za-z0-9][A-Za-z0-9._-]{0,127}\.json$/;
const PRIVATE_SCRIPT = /^\s*__KF_PRIVATE_STARTUP_1501__\s*=\s*(\{[\s\S]*\})\s*;\s*$/;

interface StartupConfig {
  readonly id: string;
  readonly url: string;
  readonly albumCount: number;
}

export function startupConfig1501(value: unknown): StartupConfig {
  const { id, url, albumCount } = (value ?? {}) as Partial<StartupConfig>;
  const valid =
    Object.keys(value ?? {}).length === 3 &&
    typeof id === "string" &&
    ID.test(id) &&
    typeof url === "string" &&
    URL_TEXT.test(url) &&
    isWholeNumber(albumCount, 1, 100_000);
  if (!valid) throw new CodedError("update_private_config", "Private Startvorgaben sind ungültig");
  return { id, url, albumCount };
}

function findSource(target: string): { relative: string; file: string } {
  try {
    return { relative: SIDECAR, file: plainPath1501(join(target, SIDECAR), target) };
  } catch (error) {
    if (errorCode(error) !== "ENOENT") throw error;
  }
  return { relative: STARTUP_SCRIPT, file: plainPath1501(join(target, STARTUP_SCRIPT), target) };
}

export function readPrivateStartup1960(target: string): {
  relative: string;
  file: string;
  config: StartupConfig;
} {
  const { relative, file } = findSource(target);
  if (lstatSync(file).size > MOST_BYTES) {
    throw new CodedError("update_private_config", "Private Startvorgaben sind zu groß");
  }
  const text = readFileSync(file, "utf8");
  const json = relative === SIDECAR ? text : PRIVATE_SCRIPT.exec(text)?.[1];
  if (json === undefined) {
    throw new CodedError(
      "update_private_config",
      "Vorhandene private Startvorgaben sind nicht eindeutig lesbar",
    );
  }
  return { relative, file, config: startupConfig1501(JSON.parse(json)) };
}

/** The script that the start page loads before the program. */
export function startupScript1501(config: StartupConfig): string {
  const json = JSON.stringify(config).replace(
    /[<\u2028\u2029]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
  return `__KF_PRIVATE_STARTUP_1501__ = ${json};\n`;
}
