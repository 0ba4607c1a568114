/** The dialogs that may lie over any page. The later ones lie on top. */
import { MediaEditorDialog } from "../../collection/editor/media-editor-dialog";
import { GenreDialog } from "../../collection/genres/genre-dialog";
import { SearchModeDialog } from "../../collection/search/search-mode-dialog";
import { SortDialog } from "../../collection/search/sort-dialog";
import { DemoOffer } from "./demo-offer";
import { ExitDialog, UnsavedChangesDialog } from "./exit-dialogs";

export function RootDialogs() {
  return (
    <>
      <SearchModeDialog />
      <GenreDialog />
      <DemoOffer />
      <MediaEditorDialog />
      <UnsavedChangesDialog />
      <ExitDialog />
      <SortDialog />
    </>
  );
}
