/**
 * The installer: the only one that makes, updates or repairs a program folder, or goes back to a saved state of it.
 * The set-up program and the running program start it as a script of the program itself. The first word says what to
 * do, the others follow in a fixed order.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { recordInstallerLanguage3000, setupLanguage3000 } from "../../host/data/language";
import { DIRECTORY, inspection, installPrivateMusic6800 } from "../../music/private-music/package";
import { errorMessage } from "../../shared/errors";
import { failureInWords } from "../../shared/program-failures";
import { automaticInstall } from "./automatic-install";
import { detectInstall } from "./direct-install";
import { install, legacyPaths } from "./installation";

// The desktop shell would take a program's archive for a folder.
Object.assign(process, { noAsar: true });

/** The set-up program reads it as an INI file. */
function writeResult(file: string, values: Readonly<Record<string, string | number>>): void {
  const lines = Object.entries(values).map(
    ([key, value]) => `${key}=${String(value).replace(/[\r\n]/g, " ")}`,
  );
  const text = ["[Result]", ...lines].map((line) => `${line}\r\n`).join("");
  writeFileSync(file, `\uFEFF${text}`, "utf16le");
}

/** What the set-up program shows in place of the error, if it has said in which language. */
function explain(message: string): { text?: string; advice?: string } {
  const language = setupLanguage3000(process.env.DIZ_INSTALL_LANGUAGE3000);
  if (!language) return {};
  const [text = message, advice = ""] = failureInWords(language, message).split("\n");
  return { text, advice };
}

function isNamed(folder: string | undefined): folder is string {
  return folder !== undefined && folder !== "";
}

function detect([result = "", candidateA, registered = "", ...others]: readonly string[]): void {
  let target = "";
  try {
    const candidates = [candidateA, ...others].filter(isNamed);
    target = detectInstall(registered, legacyPaths({ candidates }, "", undefined));
  } catch {
    // Then there is none to be found.
  }
  writeResult(result, { target });
}

async function setUp(mode: string, words: readonly string[]): Promise<void> {
  const [base = "", folder = "", manifestSHA256 = "", result = "", candidateA, candidateB, privateMusic] =
    words;
  const privateEdition = mode === "--install-private";
  try {
    const music = join(base, DIRECTORY);
    if (privateMusic) {
      if (!privateEdition) throw new Error("Der private Musikindex gehört zur privaten Installation.");
      await inspection(music, privateMusic);
    }
    const candidates = [candidateA, candidateB].filter(isNamed);
    const demoOnly = mode === "--install-demo";
    const { target, version } = await install(base, folder, manifestSHA256, {
      candidates,
      privateEdition,
      demoOnly,
      ...(privateMusic && {
        installPrivateMusic: (dataPath: string) => installPrivateMusic6800(music, dataPath, privateMusic),
      }),
    });
    try {
      recordInstallerLanguage3000(target, process.env.DIZ_INSTALL_LANGUAGE3000, { privateEdition });
    } catch (error) {
      console.error(`DIZ language handoff: ${errorMessage(error)}`);
    }
    writeResult(result, { ok: 1, version, target });
  } catch (error) {
    const message = errorMessage(error);
    writeResult(result, { ok: 0, error: message, ...explain(message) });
    throw error;
  }
}

async function run([mode = "", ...words]: readonly string[]): Promise<void> {
  if (mode === "--detect" || mode === "--detect-demo") return detect(words);
  if (["--install", "--install-private", "--install-demo"].includes(mode)) return setUp(mode, words);
  if (mode === "--auto") return automaticInstall(words[0] ?? "", words[1] ?? "");
  throw new Error("Unbekannter Installationsauftrag.");
}

run(process.argv.slice(2)).catch((error) => {
  console.error(`DIZ: ${errorMessage(error)}`);
  process.exitCode = 1;
});
