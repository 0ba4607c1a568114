/** Whether the program looks for updates on its own; it does until somebody says otherwise. */
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { atomicWrite } from "../../host/files/atomic-write";
import { readFileBounded } from "../../host/files/read-bounded";
import { dataNames } from "../../shared/data-names";
import { errorCode } from "../../shared/errors";

const MOST_BYTES = 4096;

interface AutomaticPreference {
  readonly automatic: boolean;
}

export function automaticPrefs1200(dataPath: string) {
  const file = join(dataPath, dataNames.updatePreference);
  const invalid = () => new Error("Ungültige Update-Einstellung");

  async function read(): Promise<AutomaticPreference> {
    let automatic: unknown;
    try {
      const content = await readFileBounded(file, MOST_BYTES);
      automatic = JSON.parse(content.toString("utf8"))?.automatic;
    } catch (error) {
      if (errorCode(error) === "ENOENT") return { automatic: true };
      throw invalid();
    }
    if (typeof automatic !== "boolean") throw invalid();
    return { automatic };
  }

  async function write(enabled: unknown): Promise<AutomaticPreference> {
    if (typeof enabled !== "boolean") throw invalid();
    await mkdir(dataPath, { recursive: true });
    await atomicWrite(file, `${JSON.stringify({ automatic: enabled })}\n`);
    return read();
  }
  return { read, write };
}
