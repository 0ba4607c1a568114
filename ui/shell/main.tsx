/** The page's entry. */
import { createRoot } from "react-dom/client";
import { buildBackup, writeBackupText } from "../../exchange/build-backup";
import { loadDemoExamples } from "../collection/demo-examples";
import { createVoice } from "../collection/voice";
import { createBusyFlags } from "./busy-flags";
import { createFileTransfer } from "./file-transfer";
import { FirstLanguageGate3000 } from "./first-start/language-gate";
import { createJsonParser } from "./large-json";
import { createPageStore } from "./page-store";
import type { RootServices } from "./root/create-root";
import { AppRoot } from "./shell/app-root";
import { ViewErrorBoundary } from "./view-error";
import "./theme/theme.css";

const store = createPageStore();
const parseJson = createJsonParser();
const services: RootServices = {
  store,
  voice: createVoice(),
  buildBackupText: async (...content) => writeBackupText(await buildBackup(store, ...content), parseJson),
  ...createFileTransfer(createBusyFlags()),
  parseJson,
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
