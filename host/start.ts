/** The start of the program: the order of its steps is what the other parts of the host rely on. */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { Desktop } from "../desktop/desktop";
import { createAppSchemeHandler } from "./app-scheme";
import { createEmit, registerBridge } from "./bridge";
import { BUILD_EDITION, type BuildEdition, type BuildMetadata, readBuildMetadata } from "./build-edition";
import { createMusic, prepareOwnerMusic } from "./create-music";
import { type DataFolders, dataPaths, openLocalData } from "./data/data-folder";
import { readLanguageBootstrap3000 } from "./data/language";
import { keepNewerProfile } from "./data/newer-profile";
import { createFileDialogs } from "./file-dialogs";
import { decodeImage } from "./image/decode";
import { createLinks } from "./links";
import { createPaths1950 } from "./output-paths";
import { createProgramInfo } from "./program-info";
import { createQuit, type Quit } from "./quit";
import type { Host, HostState, ServiceFactories } from "./services";
import { tr } from "./texts";
import { userFolder } from "./user-folders";
import { bringForward, openMainWindow } from "./window";
import { APP_ID } from "./windows/shell-integration";

/**
 * Without an edition the start takes BUILD_EDITION, and without a platform that of the process.
 */
interface HostOptions {
  desktop: Desktop;
  /** The folder of the host's own files. */
  hostDirectory: string;
  programDirectory: string;
  services: ServiceFactories;
  edition?: BuildEdition;
  platform?: NodeJS.Platform;
  /** An interrupted update could not be undone: the program's files are of two versions. */
  hasMixedFiles?: boolean;
}

/**
 * Settles when the main window's page has loaded, or when the start has ended in its failure box. Everything up to
 * the first wait must happen before the platform is ready.
 */
export async function startHost(options: HostOptions): Promise<void> {
  const { desktop, hostDirectory, programDirectory, platform = process.platform } = options;
  const { app } = desktop;
  // Comes first and outside any try: with invalid metadata the start rejects before a name, a path
  // or a lock is set.
  const build = readBuildMetadata(hostDirectory, options.edition ?? BUILD_EDITION);
  app.setName("Klangfach");

  let data: DataFolders | undefined;
  // Kept until the platform is ready, when quit.fail can show it.
  let portableStartupError: unknown;
  try {
    data = openLocalData(programDirectory);
    // Has to precede the lock below, which Electron keeps in the userData folder: two programs
    // with different data don't shut each other out.
    app.setPath("userData", data.userDataPath);
    app.setPath("sessionData", data.userDataPath);
  } catch (error) {
    portableStartupError = error;
  }

  // Electron takes the graphics setting only before it is ready.
  if (platform === "win32") {
    app.setAppUserModelId(APP_ID);
    app.disableHardwareAcceleration();
  }
  desktop.registerSchemes([
    {
      scheme: "app",
      privileges: {
        standard: true,
        secure: true,
        supportFetchAPI: true,
        corsEnabled: true,
        stream: true,
        codeCache: true,
      },
    },
    { scheme: "kfprint", privileges: { standard: true, secure: true } },
  ]);

  // Without its data the program only says why, even while another one runs.
  if (data && !app.requestSingleInstanceLock()) {
    // No service exists yet, so there is nothing to close.
    app.quit();
    return;
  }

  // One object that the parts of the host share and change. What may change later, such as the
  // language, is therefore handed on as a function and read when it is needed.
  const state: HostState = {
    allowQuit: false,
    musicClosing1500: false,
    musicClosed1500: false,
    languageChosen3000: false,
    uiLanguage: "de",
    launchId: randomUUID(),
  };
  // services starts empty and is filled by openProgram step by step; whoever reads an entry has to
  // expect undefined.
  const host: Host = {
    desktop,
    platform,
    hostDirectory,
    programDirectory,
    state,
    emit: createEmit(state),
    services: {},
  };
  const quit = createQuit(host);
  // Registered before the first wait, so a second start is heard while this one still loads. With
  // neither a recovery nor a window there is nothing to bring forward.
  app.on("second-instance", () => {
    if (state.mainRecovery100) state.mainRecovery100.activate();
    else if (state.mainWindow) bringForward(state.mainWindow);
  });
  app.on("child-process-gone", (_event, { type, reason, exitCode }) => {
    if (type === "GPU") console.error("DIZ graphics process:", reason, exitCode);
  });

  try {
    await app.whenReady();
    if (!data) {
      // The data could not be opened, so the language is looked up from the bare paths, to tell
      // the failure in it.
      state.uiLanguage = readLanguageBootstrap3000(dataPaths(programDirectory)).language;
      throw portableStartupError;
    }
    const { services: factories, hasMixedFiles = false } = options;
    await openProgram({ host, build, data, factories, quit, hasMixedFiles });
  } catch (error) {
    // Errors from here on end in the failure box, so startHost resolves and doesn't reject.
    await quit.fail(error);
  }
}

interface ProgramOptions {
  host: Host;
  build: BuildMetadata;
  /**
   * Opened by now, unlike in startHost, where it may be undefined.
   */
  data: DataFolders;
  factories: ServiceFactories;
  quit: Quit;
  hasMixedFiles: boolean;
}

/** Creates every service in its order, then the main window. */
async function openProgram(options: ProgramOptions): Promise<void> {
  const { host, build, data, factories, quit, hasMixedFiles } = options;
  const { desktop, platform, hostDirectory, programDirectory, state, emit, services } = host;
  const { dataPath, userDataPath } = data;
  const interfaceFolder = join(hostDirectory, "web");

  services.screenAwake = factories.screenAwake?.({
    power: desktop.power,
    userDataPath,
    onError: (message) => console.error("DIZ screen protection:", message),
  });
  services.screenAwake?.start();

  const { engineVersion } = desktop;
  // Comes before sessionAt, while no session of this program has the profile open yet.
  const newerProfile = engineVersion && (await keepNewerProfile(data, engineVersion));
  const collection = desktop.sessionAt(data.sessionDataPath);
  // The documents folder may lie on a drive that isn't there; the home folder takes its place.
  const documentsPath = userFolder(desktop.app, "documents") ?? desktop.app.getPath("home");
  // The dialogs need this folder and the paths below need the dialogs, so services.paths is looked
  // up at each call. Until it is set, the documents folder serves.
  const outputFolder = (name?: string) => services.paths?.outputFolder(name) ?? documentsPath;
  const dialogs = createFileDialogs({
    dialog: desktop.dialog,
    // Asked at the moment a dialog opens, since the dialogs are created before the window.
    parent: () => {
      if (!state.mainWindow) throw new Error("No window for a dialog");
      return state.mainWindow;
    },
    language: () => state.uiLanguage,
    emit,
    outputFolder,
  });
  const { dataBackup } = factories;
  services.paths = createPaths1950({
    dataPath,
    userDataPath,
    documentsPath,
    pickFolder: dialogs.pickOutputFolder,
    saveDataBackup:
      dataBackup &&
      (async (destination, progress) => {
        // What the page has stored may still be in memory only. Without this the copied files
        // could lack the latest changes.
        await collection.flushStorageData();
        const { scriptCommand } = desktop;
        return dataBackup({ programDirectory, destination, scriptCommand, ...progress });
      }),
  });

  const ownerMusic = await prepareOwnerMusic(options);
  const info = createProgramInfo(host, build, userDataPath);
  const { language, confirmed } = info.appInfo().languageBootstrap;
  state.languageChosen3000 = confirmed;
  // Set before the first text is shown; up to here the language is the German that the state began
  // with.
  state.uiLanguage = language;
  // Before the window: a page of another version may not open at all.
  if (hasMixedFiles) tellOfMixedFiles(host);
  let confirmSourceStartup3000 = () => {};
  // The function given to a Promise runs at once, so confirmSourceStartup3000 already opens the
  // promise in the lines below. If the language was confirmed earlier it opens right away,
  // otherwise through the function handed to the bridge. A second call has no effect.
  const startupReady3000 = new Promise<void>((open) => {
    confirmSourceStartup3000 = open;
  });
  if (confirmed) confirmSourceStartup3000();

  // Not wrapped in orAbsent: an error here ends the start, while cloud and discogs may be missing.
  services.music = createMusic(options, { ...ownerMusic, dialogs, startupReady3000 });
  services.cloud = orAbsent(() => factories.cloud?.({ userDataPath, pickFolder: dialogs.pickCloudFolder }));
  services.discogs = orAbsent(() =>
    factories.discogs?.({
      userDataPath,
      dataPath,
      codec: {
        // Away from Windows the answer is false before the desktop is even asked.
        available: async () => platform === "win32" && (await desktop.strings.isAsyncEncryptionAvailable()),
        encrypt: (text) => desktop.strings.encryptStringAsync(text),
        decrypt: async (bytes) => (await desktop.strings.decryptStringAsync(bytes)).result,
      },
      decodeImage,
    }),
  );
  services.radio = factories.radio?.({ emit });

  collection.protocol.handle(
    "app",
    createAppSchemeHandler({
      interfaceFolder,
      privateEdition: build.privateEdition,
      // Functions and not values, so each request finds the service as it is at that time.
      music: () => services.music,
      radio: () => services.radio,
      discogs: () => services.discogs,
    }),
  );
  // Electron grants permissions for which no handler is set. This one answers requests, the next
  // one the checks that pages make without asking the user, so both have to refuse.
  collection.setPermissionRequestHandler((_page, _permission, callback) => callback(false));
  collection.setPermissionCheckHandler(() => false);
  desktop.removeApplicationMenu();
  // A function, so that the labels can follow a language chosen later.
  desktop.addTextMenu(() => ({
    cut: tr("Ausschneiden", state.uiLanguage),
    copy: tr("Kopieren", state.uiLanguage),
    paste: tr("Einfügen", state.uiLanguage),
  }));

  services.cover = factories.cover?.();
  services.lan = factories.lan?.({ emit });
  services.update = factories.update?.({
    dataPath,
    userDataPath,
    versionCode: build.versionCode,
    language: () => state.uiLanguage,
    quit: quit.quitNow,
    ...(desktop.executable && { executable: desktop.executable }),
  });
  services.printing = factories.printing?.(host);
  services.speech = factories.speech?.(host);
  // After the services and before the window, because the page may send requests as soon as it
  // loads.
  registerBridge({ host, info, dialogs, confirmSourceStartup3000, closeApp: quit.closeApp });

  const links = createLinks({
    host,
    session: collection,
    interfaceFolder,
    exportFolder: outputFolder,
    openBundledPdf: factories.bundledPdf,
  });
  await openMainWindow({
    host,
    factories,
    title: build.mainWindowTitle,
    userDataPath,
    session: collection,
    info,
    links,
    quit,
  });
  // Waits for the window, which the box needs as its parent.
  if (newerProfile) tellOfNewerProfile(host, newerProfile);
}

function tellOfMixedFiles({ desktop, state }: Host): void {
  // An error box needs no parent, so it can show before there is a window.
  desktop.dialog.showErrorBox(
    tr("Ein Update von Klangfach wurde unterbrochen", state.uiLanguage),
    tr(
      "Das Update konnte nicht rückgängig gemacht werden. Klangfach läuft deshalb mit Dateien aus zwei Versionen. Bitte starte den Computer neu und öffne Klangfach noch einmal. Erscheint dieser Hinweis wieder, führe das Setup von Klangfach noch einmal aus. Deine Sammlung und deine Musik bleiben dabei erhalten.",
      state.uiLanguage,
    ),
  );
}

function tellOfNewerProfile({ desktop, state }: Host, detail: string): void {
  // The window may have been closed while its page loaded.
  if (!state.mainWindow) return;
  const message = tr(
    "Deine Daten wurden zuletzt mit einer neueren Version von Klangfach geöffnet. Falls dieser älteren etwas fehlt, liegt hier eine Kopie:",
    state.uiLanguage,
  );
  const box = { type: "info", title: "Klangfach", message, detail } as const;
  // Not awaited, so the start doesn't hang on the user's answer; a box that fails is passed over.
  desktop.dialog.showMessageBox(state.mainWindow, box).catch(() => {});
}

/** A service with unreadable settings stays absent, and the program starts without it. */
function orAbsent<Service>(create: () => Service): Service | undefined {
  // Catches only what create throws at once, not a promise that rejects later. A factory that
  // isn't given yields undefined as well, so both cases look the same to the callers.
  try {
    return create();
  } catch {
    return undefined;
  }
}
