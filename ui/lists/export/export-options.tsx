import { Braces, FileSpreadsheet, type LucideIcon, Printer, Table } from "lucide-react";
import { usesTrackSort } from "../../../records/sort";
import { ActionButton } from "../../shell/root/action-button";
import { useRoot, useRootState } from "../../shell/root/context";
import type { FoundMedia } from "../../shell/root/found-media";
import { type ExportType, exportSelection } from "./export-selection";
import "./export-options.css";

const formats: readonly { type: ExportType; id: string; label: string; Icon: LucideIcon }[] = [
  { type: "csv", id: "3050", label: "CSV", Icon: Table },
  { type: "xlsx", id: "3051", label: "Excel (XLSX)", Icon: FileSpreadsheet },
  { type: "json", id: "3052", label: "JSON-Teilexport", Icon: Braces },
];

/** How the found media leave the program. */
export function ExportOptions(found: FoundMedia) {
  const root = useRoot();
  const { translateText, state } = root;
  const exportWithTracks = useRootState((current) => current.exportWithTracks);
  const bySong = usesTrackSort(found.filters.sort);
  const isEmpty = found.rows.length === 0;
  return (
    <section className="export-options" aria-label={translateText("Auswahl exportieren")}>
      <label className="choice" data-field-id1988="3048">
        <input
          type="checkbox"
          data-field-id1988="3049"
          checked={exportWithTracks || bySong}
          disabled={bySong}
          onChange={({ target }) => state.set({ exportWithTracks: target.checked })}
        />
        {translateText("Liedlisten einschließen")}
      </label>
      <div className="row">
        {formats.map(({ type, id, label, Icon }) => (
          <ActionButton
            key={type}
            id={id}
            icon={<Icon aria-hidden />}
            primary={type === "xlsx"}
            disabled={isEmpty}
            run={() => exportSelection(root, type)}
          >
            {translateText(label)}
          </ActionButton>
        ))}
        <button
          type="button"
          data-field-id1988="3778"
          disabled={isEmpty}
          onClick={() => root.navigateTo("print")}
        >
          <Printer aria-hidden />
          {translateText("Drucken / PDF")}
        </button>
      </div>
      {bySong && (
        <p className="quiet">
          {translateText(
            "Bei einer Liedsortierung werden die Liedzeilen in derselben Reihenfolge wie die Treffer exportiert.",
          )}
        </p>
      )}
    </section>
  );
}
