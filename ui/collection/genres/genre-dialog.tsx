import { Modal } from "../../shell/base/dialog";
import { useStore } from "../../shell/base/store";
import { useRoot, useRootState } from "../../shell/root/context";
import { GenreBrowser } from "./genre-browser";

/** Chooses the genre that the collection is searched for; hidden kinds are counted too. */
export function GenreDialog() {
  const { translateText, locale, state, search } = useRoot();
  const shown = useRootState((root) => root.genreDialog);
  const items = useRootState((root) => root.items);
  const genre = useStore(search.state, (searched) => searched.criteria.genre);
  if (!shown) return null;
  const close = () => state.set({ genreDialog: false });
  return (
    <Modal title={translateText("Genres und Stilrichtungen")} onClose={close}>
      <GenreBrowser
        items={items}
        tr={translateText}
        locale={locale()}
        value={genre}
        onChange={(value) => {
          search.setCriteria({ genre: value });
          close();
        }}
      />
    </Modal>
  );
}
