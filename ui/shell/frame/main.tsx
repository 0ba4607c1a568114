/** The page's entry: the main window's interface, or the display window's. */
import { createRoot } from "react-dom/client";
import { createFileOpener } from "../../../exchange/documents/import/open-file";
import { isSpectrumWindow1605, SpectrumWindowApp1605 } from "../../../extras/spectrum/display-window";
import { loadDemoExamples } from "../../collection/demo-examples";
import { hearHost } from "../base/bridge";
import { createBusyFlags } from "../base/busy-flags";
import { createFileTransfer } from "../base/file-transfer";
import { createJsonParser } from "../base/large-json";
import { createPrintTransport } from "../base/print-transport";
import { createVoice } from "../base/voice";
import type { RootServices } from "../root/create-root";
import { buildBackup, writeBackupText } from "../store/build-backup";
import { createPageStore } from "../store/page-store";
import { AppRoot } from "./app-root";
import { FirstLanguageGate3000 } from "./first-start/language-gate";
import { ViewErrorBoundary } from "./view-error";
import "../base/theme/theme.css";

function createServices(): RootServices {
  const store = createPageStore();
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

function start(element: HTMLElement): void {
  const root = createRoot(element);
  if (isSpectrumWindow1605()) {
    root.render(<SpectrumWindowApp1605 />);
    return;
  }
  hearHost();
  const services = createServices();
  root.render(
    <ViewErrorBoundary>
      <FirstLanguageGate3000>
        <AppRoot services={services} />
      </FirstLanguageGate3000>
    </ViewErrorBoundary>,
  );
}

const element = document.getElementById("root");
if (element) start(element);
