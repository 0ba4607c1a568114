/** Saves what the search found as a file for other programs. */
import { exportCsv } from "../../../exchange/documents/export/csv";
import type { SelectionExportOptions } from "../../../exchange/documents/export/selection";
import { exportSelectionJson } from "../../../exchange/documents/export/selection-json";
import { displaySort } from "../../shell/root/display-sort";
import { type FoundMedia, findVisibleItems } from "../../shell/root/found-media";
import type { Root } from "../../shell/root/types";
import { exportXlsx } from "./workbook";

export type ExportType = "csv" | "xlsx" | "json";

const XLSX = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

export function exportSelection(
  root: Root,
  { filters }: Pick<FoundMedia, "filters">,
  type: ExportType,
): Promise<void> {
  return root.runBusyOperation(async () => {
    const { exportWithTracks, items, preferences } = root.state.get();
    // The same search in the same list gives what the page shows, and gives it at once.
    const records = findVisibleItems(items, preferences);
    const options: SelectionExportOptions = {
      includeTracks: exportWithTracks,
      filters,
      lang: preferences.lang,
      sort: displaySort(preferences),
      printTemplate: preferences.printTemplate,
    };
    const name = `Klangfach-Auswahl-${new Date().toISOString().slice(0, 10)}.${type}`;
    if (type === "xlsx") await root.exportBinaryFile(name, await exportXlsx(records, options), XLSX);
    else if (type === "csv") await root.exportTextFile(name, await exportCsv(records, options), "text/csv");
    else await root.exportTextFile(name, await exportSelectionJson(records, options), "application/json");
    root.showNotice(root.translateText("Export erstellt"));
  });
}
