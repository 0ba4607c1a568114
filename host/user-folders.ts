import type { DesktopApp } from "../desktop/desktop";

/** Nothing where Windows has lost the folder: it was deleted, or its drive isn't connected. */
export function userFolder(app: DesktopApp, name: "documents" | "music"): string | undefined {
  try {
    return app.getPath(name);
  } catch {
    return undefined;
  }
}

export function oneDriveFolders(): string[] {
  const { OneDrive, OneDriveConsumer, OneDriveCommercial } = process.env;
  return [OneDrive, OneDriveConsumer, OneDriveCommercial].filter((folder) => folder !== undefined);
}
