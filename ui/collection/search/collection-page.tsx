import { useEffect, useRef } from "react";
import { ExportOptions } from "../../lists/export/export-options";
import { useRoot, useRootState } from "../../shell/root/context";
import { ResultList } from "./result-list";
import { SearchForm } from "./search-form";
import { useFoundMedia } from "./use-found-media";
import "./collection-page.css";

/** Where the user finds a medium again. */
export function CollectionPage() {
  const { search } = useRoot();
  const firstField = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLElement>(null);

  useEffect(() => {
    search.setView({
      showFirstResults() {
        list.current?.scrollTo(0, 0);
        // In a small window the whole page scrolls, and the results lie below the form.
        list.current?.scrollIntoView({ block: "nearest" });
      },
      // Said by a screen reader; a frame around all results would only startle.
      focusResults: () => list.current?.focus({ preventScroll: true, focusVisible: false }),
      focusFirstField: () => firstField.current?.focus(),
    });
    return () => search.setView(undefined);
  }, [search]);

  // Whoever comes to search wants to type. A dialog that opens with the page gives the focus back to the field.
  const searches = useRootState(({ page }) => page !== "export");
  useEffect(() => {
    if (searches) firstField.current?.focus();
  }, [searches]);

  return (
    <>
      <SearchForm firstField={firstField} />
      <FoundMediaList listRef={list} />
    </>
  );
}

/** Apart from the form, so that typing draws the list only when there are new results. */
function FoundMediaList({ listRef }: { listRef: React.RefObject<HTMLElement | null> }) {
  const found = useFoundMedia();
  const isExport = useRootState(({ page }) => page === "export");
  return (
    <>
      {isExport && <ExportOptions rows={found.rows} filters={found.filters} />}
      <ResultList listRef={listRef} {...found} />
    </>
  );
}
