/** Saves what the search found as a file for other programs. */
import { exportCsv } from "../../../documents/export/csv";
import type { SelectionExportOptions } from "../../../documents/export/selection";
import { exportSelectionJson } from "../../../documents/export/selection-json";
import { displaySort } from "../../shell/root/display-sort";
import { findMedia, findVisibleItems, searchFilters } from "../../shell/root/found-media";
import type { Root } from "../../shell/root/types";
import { exportXlsx } from "./workbook";

export type ExportType = "csv" | "xlsx" | "json";

const XLSX = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

export function exportSelection(root: Root, type: ExportType): Promise<void> {
  return root.runBusyOperation(async () => {
    const { exportWithTracks, items, preferences } = root.state.get();
    const records = findVisibleItems(items, preferences);
    // The page may still show what was found before the last letter.
    const { filters } = findMedia(records, searchFilters(root.search.state.get().criteria, preferences));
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
