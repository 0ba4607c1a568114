import { useCallback, useMemo } from "react";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { findMedia, findVisibleItems, searchFilters } from "../../shell/root/found-media";
import type { PrintTemplate1200 } from "../rules/print-template";
import { PrintListDialog } from "./print-list-dialog";

/** The print list over the hits of the search. */
export function PrintPage() {
  const { language, translateText, savePreference, search, runPrintJob } = useRoot();
  const items = useRootState((state) => state.items);
  const preferences = useRootState((state) => state.preferences);
  const exportWithTracks = useRootState((state) => state.exportWithTracks);
  const criteria = useStore(search.state, (state) => state.criteria);
  const visible = findVisibleItems(items, preferences);
  // The template holds the sort and much that no search asks for.
  const filterKey = JSON.stringify(searchFilters(criteria, preferences));
  const { filters, hits } = useMemo(() => {
    const found = findMedia(visible, JSON.parse(filterKey));
    return { filters: found.filters, hits: [...new Set(found.rows.map(({ album }) => album))] };
  }, [visible, filterKey]);
  const changeTemplate = useCallback(
    (template: PrintTemplate1200) => void savePreference("printTemplate", template),
    [savePreference],
  );
  return (
    <PrintListDialog
      items={visible}
      filteredItems={hits}
      searchOptions={filters}
      initialIncludeTracks={exportWithTracks}
      language={language()}
      tr={translateText}
      template={preferences.printTemplate}
      onTemplateChange={changeTemplate}
      onPrint={runPrintJob}
    />
  );
}
