/*
 * Turns the current search into what the print dialog needs and hands it over. The visible items
 * and the search criteria come from the root context; the criteria become filters, the filters
 * select rows, and the rows are reduced to the media they belong to. The dialog receives both the
 * full visible list and the narrowed one, so that it can switch between them without asking the
 * search again.
 */
import { useCallback, useMemo } from "react";
import type { PrintTemplate1200 } from "../../../records/settings/print-template";
import { defaultSort, filterSorted, sortRecords } from "../../../records/sort";
import { CULTURES } from "../../../shared/languages";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { findMedia, findVisibleItems, searchFilters } from "../../shell/root/found-media";
import { PrintListDialog } from "./print-list-dialog";

/** The print list over the hits of the search. */
export function PrintPage() {
  const { translateText, savePreference, search, runPrintJob } = useRoot();
  const items = useRootState((state) => state.items);
  const preferences = useRootState((state) => state.preferences);
  const exportWithTracks = useRootState((state) => state.exportWithTracks);
  const criteria = useStore(search.state, (state) => state.criteria);
  const { lang } = preferences;
  const visible = findVisibleItems(items, preferences);
  // The list brings its own order, which changes while it is set up.
  const filters = useMemo(() => searchFilters(criteria, { lang }), [criteria, lang]);
  // This memo and the next depend on the array itself, so they are reused only while
  // findVisibleItems hands back the same one.
  const found = useMemo(() => findMedia(visible, filters), [visible, filters]);
  const hits = useMemo(() => {
    // The same list needn't be sorted again.
    if (found.rows.length === visible.length) return visible;
    // Several rows may name one album; the set counts it once. Albums are compared by identity, so
    // the rows must carry the very record objects of the visible list.
    const albums = new Set(found.rows.map(({ album }) => album));
    return filterSorted(sortRecords(visible, defaultSort, CULTURES[lang]), (record) => albums.has(record));
  }, [found, visible, lang]);
  const changeTemplate = useCallback(
    (template: PrintTemplate1200) => void savePreference("printTemplate", template),
    [savePreference],
  );
  return (
    <PrintListDialog
      items={visible}
      filteredItems={hits}
      searchOptions={found.filters}
      initialIncludeTracks={exportWithTracks}
      language={lang}
      tr={translateText}
      template={preferences.printTemplate}
      onTemplateChange={changeTemplate}
      onPrint={runPrintJob}
    />
  );
}
