/** The page's entry: the main window's interface, or the display window's. */
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { isSpectrumWindow1605, SpectrumWindowApp1605 } from "../../../extras/spectrum/display-window";
import { waitWithin } from "../../../shared/async";
import { loadDemoExamples } from "../../collection/demo-examples";
import { hearHost } from "../base/bridge";
import { createBusyFlags } from "../base/busy-flags";
import { createFileTransfer } from "../base/file-transfer";
import { createFileOpener } from "../base/import-file";
import { createJsonParser } from "../base/large-json";
import { createPrintTransport } from "../base/print-transport";
import { createVoice } from "../base/voice";
import type { RootServices } from "../root/create-root";
import { buildBackup, writeBackupText } from "../store/build-backup";
import { keepSettings } from "../store/kept-settings";
import { createPageStore } from "../store/page-store";
import { createStateDatabase, type StateDatabase } from "../store/state-database";
import { AppRoot } from "./app-root";
import { FirstLanguageGate3000 } from "./first-start/language-gate";
import { ViewErrorBoundary } from "./view-error";
import "../base/theme/theme.css";

/** A database that doesn't answer must not keep the interface closed. */
const SETTINGS_PATIENCE_MS = 5000;

function createServices(state: StateDatabase): RootServices {
  const store = createPageStore({ state });
  const flags = createBusyFlags();
  return {
    store,
    voice: createVoice(),
    buildBackupText: async (...content) => writeBackupText(await buildBackup(store, ...content)),
    ...createFileTransfer(flags),
    printHtmlDocument: createPrintTransport(flags),
    parseJson: createJsonParser(),
    openImportFile: createFileOpener(),
    loadDemoExamples,
  };
}

async function start(element: HTMLElement): Promise<void> {
  const root = createRoot(element);
  if (isSpectrumWindow1605()) {
    root.render(
      <ViewErrorBoundary>
        <SpectrumWindowApp1605 />
      </ViewErrorBoundary>,
    );
    return;
  }
  hearHost();
  // Until a view is there to answer, a close has nothing to ask.
  const opening = new AbortController();
  window.addEventListener("kf-window-close", () => window.KFNative?.closeApp?.(), { signal: opening.signal });
  const state = createStateDatabase();
  const services = createServices(state);
  const timeout = { milliseconds: SETTINGS_PATIENCE_MS, error: () => new Error("No answer") };
  // Without the database the interface says itself what can't be read.
  await waitWithin(() => keepSettings(state), { timeout }).catch(() => undefined);
  flushSync(() =>
    root.render(
      <ViewErrorBoundary>
        <FirstLanguageGate3000>
          <AppRoot services={services} />
        </FirstLanguageGate3000>
      </ViewErrorBoundary>,
    ),
  );
  opening.abort();
}

const element = document.getElementById("root");
if (element) void start(element);
