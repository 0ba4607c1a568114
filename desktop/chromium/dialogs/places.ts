import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, isAbsolute } from "node:path";

export type Purpose = "open" | "folder" | "save";

interface Places {
  get(purpose: Purpose): string;
  set(purpose: Purpose, folder: string): void;
}

/** The folders in which the person last chose something. The file is a convenience: a broken one counts as none. */
export function createPlaces(file: string): Places {
  return {
    get: (purpose) => read(file)[purpose] ?? homedir(),
    set(purpose, folder) {
      const places = { ...read(file), [purpose]: folder };
      try {
        mkdirSync(dirname(file), { recursive: true });
        writeFileSync(file, JSON.stringify(places), { mode: 0o600 });
      } catch {
        // The next dialog begins at an older place.
      }
    },
  };
}

function read(file: string): Partial<Record<Purpose, string>> {
  try {
    const places = Object.entries(JSON.parse(readFileSync(file, "utf8")) as object);
    return Object.fromEntries(places.filter(([, place]) => typeof place === "string" && isAbsolute(place)));
  } catch {
    return {};
  }
}
