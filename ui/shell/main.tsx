/** The page's entry. */
import { createRoot } from "react-dom/client";
import { ProgramPage } from "./program-page";
import { ViewErrorBoundary } from "./view-error";
import "./theme/theme.css";

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <ViewErrorBoundary>
      <ProgramPage />
    </ViewErrorBoundary>,
  );
}
