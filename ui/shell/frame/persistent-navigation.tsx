import { ArrowLeft, Menu, Plus, Search } from "lucide-react";
import { useRoot, useRootState } from "../root/context";
import type { AppPageId } from "../root/navigation";
import { isOccupied } from "../root/types";

/** The next steps at the foot of every working page. */
export function PersistentNavigation({ page }: { page: AppPageId }) {
  const { translateText, navigateTo, search, editor } = useRoot();
  const occupied = useRootState(isOccupied);
  const searching = page === "collection" || page === "export";
  return (
    <nav className="persistent-actions" aria-label={translateText("Hauptmenü")}>
      {searching ? (
        <>
          <button type="button" className="primary" data-field-id1988="3104" onClick={search.resetSearch}>
            <Search aria-hidden />
            {translateText("Neue Suche")}
          </button>
          <button
            type="button"
            className="flat"
            data-field-id1988="3105"
            disabled={occupied}
            onClick={() => editor.openEditor()}
          >
            <Plus aria-hidden />
            {translateText("Medium hinzufügen")}
          </button>
          <button
            type="button"
            className="flat"
            data-field-id1988="3106"
            disabled={occupied}
            onClick={() => navigateTo("menu")}
          >
            <Menu aria-hidden />
            {translateText("Menü öffnen")}
          </button>
        </>
      ) : (
        <>
          <button
            type="button"
            className="primary"
            data-field-id1988="3107"
            disabled={occupied}
            onClick={() => navigateTo("collection")}
          >
            <Search aria-hidden />
            {translateText("Zur Suche")}
          </button>
          <button
            type="button"
            className="flat"
            data-field-id1988="3108"
            disabled={occupied}
            onClick={() => navigateTo("menu")}
          >
            <ArrowLeft aria-hidden />
            {translateText("Menü")}
          </button>
        </>
      )}
    </nav>
  );
}
