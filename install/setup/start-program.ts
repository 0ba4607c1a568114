/** Starts a program folder: its scripts without a window, or the program itself. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { closeSync, openSync } from "node:fs";
import { join } from "node:path";
import { setupLanguage3000 } from "../../host/data/language";
import type { Language } from "../../shared/languages";
import { failureInWords } from "../../shared/program-failures";
import { PROCESS_GUARD } from "../package-contract";
import type { LaunchPlan } from "./launch-plan";
import { EXECUTABLE } from "./program-files";

/** Makes the desktop shell run a script instead of opening the program. */
const SCRIPT_MODE = "ELECTRON_RUN_AS_NODE";

export interface InstallerProcess {
  readonly pid: number;
  /** How it ended, once it has. */
  ended(): { readonly code: number | null } | undefined;
  kill(): void;
}

/** Starts the installer of a proven plan, which outlives this program, and settles once it runs. */
export async function spawnInstaller1501(
  plan: LaunchPlan,
  language: Language = "de",
): Promise<InstallerProcess> {
  const log = openSync(plan.log, "wx", 0o600);
  try {
    const command = process.platform === "win32" ? plan.executable.file : process.execPath;
    const installer = spawn(command, plan.arguments, {
      cwd: plan.attempt,
      detached: true,
      env: { ...process.env, [SCRIPT_MODE]: "1", DIZ_INSTALL_LANGUAGE3000: language },
      stdio: ["ignore", log, log],
      windowsHide: true,
    });
    let end: { code: number | null } | undefined;
    installer.once("exit", (code) => {
      end = { code };
    });
    await once(installer, "spawn");
    installer.unref();
    return { pid: installer.pid ?? 0, ended: () => end, kill: () => void installer.kill() };
  } finally {
    closeSync(log);
  }
}

/** Opens an installed program. Nobody waits for it, and nobody hears of its failure. */
export function openProgram(target: string): void {
  const { [SCRIPT_MODE]: _, ...env } = process.env;
  const [command, words] =
    process.platform === "win32"
      ? [join(target, EXECUTABLE), []]
      : [process.execPath, [join(target, "resources/app/main-chromium.js")]];
  startUnwatched(command, words, { cwd: target, env });
}

/** Tells the user of a failure, in a box of the process guard: the installer has no windows. */
export function showNotice(base: string, message: string, outcome: string): void {
  if (process.platform !== "win32") return;
  const language = setupLanguage3000(process.env.DIZ_INSTALL_LANGUAGE3000) ?? "de";
  const words = [message, outcome].map((text) => failureInWords(language, text));
  const title = failureInWords(language, "DIZ - Aktualisierung angehalten");
  startUnwatched(join(base, PROCESS_GUARD), ["--error", words.join("\n")], {
    cwd: base,
    env: { ...process.env, DIZ_NOTICE_TITLE3000: title },
    windowsHide: true,
  });
}

function startUnwatched(command: string, words: readonly string[], options: object): void {
  const child = spawn(command, words, { detached: true, stdio: "ignore", ...options });
  child.on("error", () => undefined);
  child.unref();
}
