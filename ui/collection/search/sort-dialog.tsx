import { SortCriteriaEditor } from "../../lists/sort-criteria-editor";
import { Modal } from "../../shell/base/dialog";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { displaySort, saveDisplaySort } from "../../shell/root/display-sort";
import { ErrorNotice } from "../../shell/root/error-notice";

/** Each change of the order is stored at once. */
export function SortDialog() {
  const root = useRoot();
  const { translateText, state, search } = root;
  const shown = useRootState(({ sortDialog }) => sortDialog);
  const preferences = useRootState((current) => current.preferences);
  const booksOnly = useStore(search.state, ({ criteria }) => criteria.kind === "Buch");
  if (!shown) return null;
  const close = () => state.set({ sortDialog: false });
  return (
    <Modal title={translateText("Sortierung")} wide onClose={close}>
      <ErrorNotice />
      <SortCriteriaEditor
        booksOnly={booksOnly}
        value={displaySort(preferences)}
        onChange={(sort) => saveDisplaySort(root, sort)}
        tr={translateText}
      />
      <div className="dialog-actions">
        <button type="button" className="primary" data-field-id1988="3176" onClick={close}>
          {translateText("Schließen")}
        </button>
      </div>
    </Modal>
  );
}
