/** The page's entry. */
import { createRoot } from "react-dom/client";
import { loadDemoExamples } from "../collection/demo-examples";
import { createVoice } from "../collection/voice";
import { buildBackupText } from "./backup-text";
import { createBusyFlags } from "./busy-flags";
import { createFileTransfer } from "./file-transfer";
import { FirstLanguageGate3000 } from "./first-start/language-gate";
import { createPageStore } from "./page-store";
import type { RootServices } from "./root/create-root";
import { AppRoot } from "./shell/app-root";
import { ViewErrorBoundary } from "./view-error";
import "./theme/theme.css";

const store = createPageStore();
const services: RootServices = {
  store,
  voice: createVoice(),
  buildBackupText: (...content) => buildBackupText(store, ...content),
  exportTextFile: createFileTransfer(createBusyFlags()).exportTextFile,
  loadDemoExamples,
};

const element = document.getElementById("root");
if (element) {
  createRoot(element).render(
    <ViewErrorBoundary>
      <FirstLanguageGate3000>
        <AppRoot services={services} />
      </FirstLanguageGate3000>
    </ViewErrorBoundary>,
  );
}
