/** Prints a list that the page has prepared, or saves it as a PDF. One job runs at a time. */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { DesktopSession, DesktopWindow } from "../desktop/desktop";
import { saveChosenFile } from "./files/atomic-write";
import { type PrintRequest, printPayload } from "./payloads";
import type { Host, Printing } from "./services";
import { savingAdvice, tr } from "./texts";

interface PrintJob extends PrintRequest {
  /** Only the job's own window is given the document, and only here. */
  address: string;
  window?: DesktopWindow;
}

type Choice = { paper: true } | { file: string };

const ANSWERS = ["Drucken", "Als PDF speichern", "Abbrechen"];
const POLICY = [
  "default-src 'none'",
  "img-src data:",
  "style-src 'unsafe-inline'",
  "object-src 'none'",
  "script-src 'none'",
  "frame-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");
/** 12 mm on each side, in inches. */
const FILE_MARGIN = 0.4724;

export function createPrinting(host: Pick<Host, "desktop" | "emit" | "services" | "state">): Printing {
  const { desktop, emit, services, state } = host;
  let activePrint: PrintJob | undefined;
  let session: DesktopSession | undefined;

  function drop(job = activePrint): void {
    if (!job) return;
    if (job.window && !job.window.isDestroyed()) job.window.destroy();
    job.html = "";
    if (activePrint === job) activePrint = undefined;
  }

  /** A session that gives the active job its document, and everybody else nothing. */
  function openSession(): DesktopSession {
    if (session) return session;
    const opened = desktop.sessionInMemory("klangfach-print");
    opened.setPermissionRequestHandler((_page, _permission, callback) => callback(false));
    opened.setPermissionCheckHandler(() => false);
    opened.webRequest.onBeforeRequest(({ url }, callback) => {
      callback({ cancel: url !== activePrint?.address && !/^(?:data|about):/.test(url) });
    });
    opened.protocol.handle("kfprint", ({ url }) => {
      if (url !== activePrint?.address) return new Response("Not found", { status: 404 });
      const headers = { "Content-Type": "text/html; charset=utf-8", "Content-Security-Policy": POLICY };
      return new Response(activePrint.html, { headers });
    });
    session = opened;
    return opened;
  }

  /** Paper or the name of a file; nothing when the person has thought better of it. */
  async function choose({ title }: PrintJob, parent: DesktopWindow): Promise<Choice | undefined> {
    const say = (text: string) => tr(text, state.uiLanguage);
    const { response } = await desktop.dialog.showMessageBox(parent, {
      type: "question",
      title: `Klangfach – ${say("Druckliste")}`,
      message: title,
      detail: say("Die vorbereitete Liste drucken oder als PDF-Datei speichern."),
      buttons: ANSWERS.map(say),
      defaultId: 0,
      cancelId: 2,
      noLink: true,
    });
    if (response === 0) return { paper: true };
    if (response !== 1) return undefined;
    const folder = services.paths?.outputFolder() ?? desktop.app.getPath("documents");
    const { canceled, filePath } = await desktop.dialog.showSaveDialog(parent, {
      title: `Klangfach – ${say("PDF speichern")}`,
      defaultPath: join(folder, `${title}.pdf`),
      filters: [{ name: "PDF", extensions: ["pdf"] }],
      properties: ["createDirectory", "showOverwriteConfirmation"],
    });
    return canceled || !filePath ? undefined : { file: filePath };
  }

  /** Opens a window that nobody sees, and in which nothing but the document can be shown. */
  function openWindow(job: PrintJob, parent: DesktopWindow): DesktopWindow {
    const window = desktop.createWindow({
      // Otherwise the printer's own dialog may come up behind the program.
      parent,
      show: false,
      width: 1200,
      height: 900,
      title: job.title,
      webPreferences: {
        session: openSession(),
        sandbox: true,
        contextIsolation: true,
        nodeIntegration: false,
        javascript: false,
        webSecurity: true,
      },
    });
    job.window = window;
    window.webContents.setWindowOpenHandler(() => ({ action: "deny" }));
    window.webContents.on("will-navigate", (event) => event.preventDefault());
    return window;
  }

  async function run(job: PrintJob): Promise<void> {
    const { requestId, title } = job;
    emit("kf-print-started", { requestId, title });
    const { mainWindow } = state;
    if (!mainWindow) throw new Error("No window for a dialog");
    const choice = await choose(job, mainWindow);
    if (activePrint !== job) return;
    if (!choice) return emit("kf-print-error", { code: "aborted", requestId });
    if ("file" in choice) emit("kf-print-started", { requestId, title, saved: false });
    const window = openWindow(job, mainWindow);
    // A window that has crashed answers nothing more.
    const crash = new Promise<never>((_, reject) => {
      window.webContents.on("render-process-gone", () => reject(new Error("The document crashed")));
    });
    await Promise.race([crash, print(job, window, choice)]);
  }

  async function print(job: PrintJob, window: DesktopWindow, choice: Choice): Promise<void> {
    const { requestId, title } = job;
    await window.loadURL(job.address);
    if (activePrint !== job || window.isDestroyed()) return;
    const landscape = job.orientation === "landscape";
    const setup = { pageSize: "A4", landscape, printBackground: true } as const;
    if ("file" in choice) {
      const margins = { top: FILE_MARGIN, bottom: FILE_MARGIN, left: FILE_MARGIN, right: FILE_MARGIN };
      const options = { ...setup, margins, preferCSSPageSize: true };
      await saveChosenFile(choice.file, await window.webContents.printToPDF(options));
      return emit("kf-print-started", { requestId, title, saved: true });
    }
    emit("kf-print-started", { requestId, title });
    const options = { ...setup, silent: false } as const;
    const failure = await new Promise<string>((resolve) => {
      window.webContents.print(options, (success, reason) => resolve(success ? "" : reason));
    });
    if (failure && !/cancel/i.test(failure)) {
      void showFailure("Der Ausdruck konnte nicht abgeschlossen werden.", failure);
    }
  }

  async function showFailure(message: string, detail?: string): Promise<void> {
    const { mainWindow, uiLanguage } = state;
    if (!mainWindow || mainWindow.isDestroyed()) return;
    await desktop.dialog
      .showMessageBox(mainWindow, {
        type: "error",
        title: "Klangfach",
        message: tr(message, uiLanguage),
        ...(detail && { detail }),
      })
      .catch(() => {});
  }

  return {
    async printDocument(request) {
      let job: PrintJob;
      try {
        job = { ...printPayload(request), address: `kfprint://document/${randomUUID()}` };
      } catch {
        const { requestId } = (request ?? {}) as { requestId: string };
        return emit("kf-print-error", { code: "print", requestId });
      }
      const { requestId } = job;
      if (activePrint) return emit("kf-print-error", { code: "print-busy", requestId });
      activePrint = job;
      try {
        await run(job);
      } catch (error) {
        // A dropped job loses its window wherever it is.
        if (activePrint !== job) return;
        emit("kf-print-error", { code: "print", requestId });
        await showFailure(
          "Die Druckliste konnte nicht gedruckt oder als PDF gespeichert werden.",
          savingAdvice(error, state.uiLanguage),
        );
      } finally {
        drop(job);
      }
    },
    cancelPrintDocument(requestId) {
      if (activePrint?.requestId === requestId) drop();
    },
    drop: () => drop(),
  };
}
