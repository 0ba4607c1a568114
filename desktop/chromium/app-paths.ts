/** The named folders that a program asks its desktop for, by the rules of Linux desktops. */
import { readFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { dirname, isAbsolute, join } from "node:path";
import type { DesktopApp } from "../desktop";

interface AppPathsOptions {
  /** The program's executable; its folder is the program folder. */
  executable: string;
  /** Name of the program's own folder in the person's settings. */
  name: string;
  environment?: NodeJS.ProcessEnv;
}

const USER_FOLDERS = {
  desktop: "Desktop",
  documents: "Documents",
  downloads: "Downloads",
  music: "Music",
  pictures: "Pictures",
  videos: "Videos",
} as const;

const USER_FOLDER_KEYS: Readonly<Record<keyof typeof USER_FOLDERS, string>> = {
  desktop: "DESKTOP",
  documents: "DOCUMENTS",
  downloads: "DOWNLOAD",
  music: "MUSIC",
  pictures: "PICTURES",
  videos: "VIDEOS",
};

export function createAppPaths(options: AppPathsOptions): Pick<DesktopApp, "getPath" | "setPath"> {
  const environment = options.environment ?? process.env;
  const home = environment.HOME || homedir();
  const settings = absolute(environment.XDG_CONFIG_HOME) ?? join(home, ".config");
  const userData = join(settings, options.name);
  const chosen = readUserFolders(join(settings, "user-dirs.dirs"), home);
  const paths = new Map<string, string>([
    ["home", home],
    ["appData", settings],
    ["userData", userData],
    ["temp", tmpdir()],
    ["exe", options.executable],
    ["module", options.executable],
    ["assets", dirname(options.executable)],
  ]);
  for (const [name, fallback] of Object.entries(USER_FOLDERS)) {
    const key = USER_FOLDER_KEYS[name as keyof typeof USER_FOLDERS];
    paths.set(name, chosen.get(key) ?? join(home, fallback));
  }
  return {
    getPath(name) {
      const path = paths.get(name) ?? derived(name, paths.get("userData") ?? userData);
      if (path === undefined) throw new Error(`Failed to get '${name}' path`);
      return path;
    },
    setPath(name, path) {
      if (!isAbsolute(path)) throw new Error("Path must be absolute");
      if (!paths.has(name) && derived(name, userData) === undefined) {
        throw new Error(`Failed to set path '${name}'`);
      }
      paths.set(name, path);
    },
  };
}

/** Folders that lie in the program's own data unless they were set. */
function derived(name: string, userData: string): string | undefined {
  if (name === "sessionData") return userData;
  if (name === "logs") return join(userData, "logs");
  if (name === "crashDumps") return join(userData, "Crashpad");
  return undefined;
}

function absolute(path: string | undefined): string | undefined {
  return path && isAbsolute(path) ? path : undefined;
}

/** Lines such as `XDG_MUSIC_DIR="$HOME/Musik"`: the folders that the person's desktop set up. */
function readUserFolders(file: string, home: string): Map<string, string> {
  const folders = new Map<string, string>();
  let text: string;
  try {
    text = readFileSync(file, "utf8");
  } catch {
    return folders;
  }
  for (const [, key, value] of text.matchAll(/^\s*XDG_([A-Z]+)_DIR\s*=\s*"((?:[^"\\]|\\.)*)"/gm)) {
    const path = (value ?? "").replace(/\\(.)/g, "$1").replace(/^\$HOME(?=\/|$)/, home);
    if (key && isAbsolute(path)) folders.set(key, path);
  }
  return folders;
}
