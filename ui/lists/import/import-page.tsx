import { FileDown } from "lucide-react";
import { useRef } from "react";
import { focusWhenEnabled } from "../../shell/base/kept-focus";
import { useStore } from "../../shell/base/store";
import { ActionButton } from "../../shell/root/action-button";
import { useRoot, useRootState } from "../../shell/root/context";
import { isOccupied } from "../../shell/root/types";
import { ImportPreview1010 } from "./import-preview";
import "./import.css";

/** Where a list from elsewhere becomes a part of the collection. */
export function ImportPage() {
  const root = useRoot();
  const preview = useStore(root.imports.state, (state) => state.preview);
  const occupied = useRootState(isOccupied);
  if (!preview) return <FileChoice />;
  return <ImportPreview1010 preview={preview} busy={occupied} />;
}

function FileChoice() {
  const { translateText, imports } = useRoot();
  const opening = useStore(imports.state, (state) => state.opening);
  const mayStart = useRootState(() => imports.importMayStart());
  const choose = useRef<HTMLButtonElement>(null);
  function stop(): void {
    imports.stopOpening();
    // The pressed button goes.
    if (choose.current) focusWhenEnabled(choose.current);
  }
  return (
    <>
      <div>
        <h2>{translateText("Daten importieren")}</h2>
        <p className="quiet">{translateText("CSV / Excel / JSON")}</p>
      </div>
      <section className="card stack">
        <p>
          {translateText(
            "Die Datei wird zunächst geprüft. Erst eine bestätigte Übernahme ändert deinen Bestand.",
          )}
        </p>
        <p>
          {translateText(
            "Bestehende Standorte bleiben unverändert. Neue Exemplare benötigen Fach und Nummer im Fach.",
          )}
        </p>
        <p className="quiet">
          {translateText(
            "PDF ist ein Ausgabeformat. Verwende CSV, XLSX oder Klangfach-JSON zum Importieren.",
          )}
        </p>
        <div>
          <ActionButton
            ref={choose}
            id="3095"
            icon={<FileDown aria-hidden />}
            primary
            disabled={!mayStart}
            run={imports.pickImportFile}
          >
            {translateText("Importdatei auswählen")}
          </ActionButton>
        </div>
        {opening && (
          <div className="import-progress">
            <progress max={1} value={opening.progress} aria-label={translateText("Bitte warten …")} />
            <button type="button" data-field-id1988="3907" onClick={stop}>
              {translateText("Abbrechen")}
            </button>
          </div>
        )}
      </section>
    </>
  );
}
