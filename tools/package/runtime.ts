/** The desktop shell in which the program runs on Windows, from its maker or from any folder in its place. */
import { execFileSync } from "node:child_process";
import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { FuseV1Options, FuseVersion, flipFuses } from "@electron/fuses";
import { Data, NtExecutable, NtExecutableResource, Resource } from "resedit";
import { REQUIRED } from "../../install/package-contract";
import { PACKAGE_FOLDER } from "../../install/package-paths";
import { EXECUTABLE, isInstalledFile } from "../../install/setup/program-files";
import { repository } from "../build";
import { buildMetadata } from "../build-metadata";

/** The shell asks for the system's language by the names of these files. */
const LOCALES = "de|en-US|en-GB|el|nl|fr|es|es-419|pt-PT|pt-BR|ru";
const isKeptLocale = new RegExp(`^locales/(${LOCALES})\\.pak$`);

/** Electron's package fetches its runtime itself and proves it against the digests that it carries. */
export function fetchRuntime(): string {
  const electron = join(repository, "node_modules/electron");
  try {
    execFileSync(process.execPath, [join(electron, "install.js")], {
      env: { ...process.env, ELECTRON_INSTALL_PLATFORM: "win32", ELECTRON_INSTALL_ARCH: "x64" },
      stdio: ["ignore", "ignore", "pipe"],
    });
  } catch (error) {
    const [reason] = String((error as { stderr?: Buffer }).stderr).split("\n");
    throw new Error(
      `Electron's runtime could not be fetched (${reason}). It needs the internet and Node.js 22.12.
For a trial without it, name any folder: npm run package -- --runtime FOLDER`,
    );
  }
  return join(electron, "dist");
}

/** Copies the runtime's files beside the program's own. */
export function placeRuntime(runtime: string, program: string): void {
  const shell = join(program, EXECUTABLE);
  cpSync(runtime, program, {
    recursive: true,
    filter: (source) => {
      const path = source.slice(runtime.length + 1).replaceAll("\\", "/");
      if (["", "locales", "electron.exe"].includes(path)) return true;
      return path.startsWith("locales/") ? isKeptLocale.test(path) : isInstalledFile(path);
    },
  });
  if (existsSync(join(program, "electron.exe"))) renameSync(join(program, "electron.exe"), shell);
}

/** Which files a program folder still needs to be whole. */
export function missingFiles(program: string): string[] {
  return REQUIRED.map((path) => path.slice(PACKAGE_FOLDER.length)).filter(
    (path) => !existsSync(join(program, path)),
  );
}

/** Makes up what is missing. Such a program can't run on Windows, but it can be packed, installed and updated. */
export function fillIn(program: string): string[] {
  const missing = missingFiles(program);
  for (const path of missing) {
    const file = join(program, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, path.endsWith(".exe") ? "MZ in place of a program\n" : `In place of ${path}\n`);
  }
  return missing;
}

/** Gives the shell the program's name, icon and version, and closes the doors that only developers need. */
export async function finishExecutable(program: string): Promise<void> {
  const file = join(program, EXECUTABLE);
  // A signature of the shell's maker would no longer fit.
  const executable = NtExecutable.from(readFileSync(file), { ignoreCert: true });
  const resources = NtExecutableResource.from(executable);
  const icon = Data.IconFile.from(readFileSync(join(program, "resources/app/assets/klangfach-desktop.ico")));
  const [group] = Resource.IconGroupEntry.fromEntries(resources.entries);
  Resource.IconGroupEntry.replaceIconsForResource(
    resources.entries,
    group?.id ?? 1,
    group?.lang ?? 1033,
    icon.icons.map(({ data }) => data),
  );
  const { edition } = buildMetadata();
  const [major = 0, minor = 0, patch = 0] = edition.version.split(".").map(Number);
  const [info] = Resource.VersionInfo.fromEntries(resources.entries);
  if (info) {
    info.setFileVersion(major, minor, patch, edition.revision);
    info.setProductVersion(major, minor, patch, edition.revision);
    for (const language of info.getAllLanguagesForStringValues()) {
      info.setStringValues(language, {
        ProductName: "Klangfach",
        FileDescription: "Klangfach",
        InternalName: "Klangfach",
        CompanyName: "Velquor-Software",
        OriginalFilename: EXECUTABLE,
      });
    }
    info.outputToResourceEntries(resources.entries);
  }
  resources.outputResource(executable);
  writeFileSync(file, Buffer.from(executable.generate()));
  await flipFuses(file, {
    version: FuseVersion.V1,
    // The installer and the data backup are scripts of the program.
    [FuseV1Options.RunAsNode]: true,
    [FuseV1Options.EnableNodeOptionsEnvironmentVariable]: false,
    [FuseV1Options.EnableNodeCliInspectArguments]: false,
    [FuseV1Options.GrantFileProtocolExtraPrivileges]: false,
  });
}
