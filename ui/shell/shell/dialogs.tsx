/** The dialogs that may lie over any page. The later ones lie on top. */
import { DetailsDialog } from "../../collection/details/details-dialog";
import { MediaEditorDialog } from "../../collection/editor/media-editor-dialog";
import { GenreDialog } from "../../collection/genres/genre-dialog";
import { SearchModeDialog } from "../../collection/search/search-mode-dialog";
import { SortDialog } from "../../collection/search/sort-dialog";
import { ConfirmationDialog } from "../confirmation/confirmation-dialog";
import { RepairDialog } from "../confirmation/repair-dialog";
import { CrestInfoDialog } from "./crest-dialog";
import { DemoOffer } from "./demo-offer";
import { ExitDialog, UnsavedChangesDialog } from "./exit-dialogs";

/**
 * CrestInfoDialog stays mounted here and shows nothing until its flag is set. It goes through a
 * portal to the end of the document body, so its place in this list doesn't decide what it covers.
 * For siblings that are rendered in place, moving a line can change which one lies on top.
 */
export function RootDialogs() {
  return (
    <>
      <SearchModeDialog />
      <GenreDialog />
      <CrestInfoDialog />
      <DemoOffer />
      <DetailsDialog />
      <MediaEditorDialog />
      <UnsavedChangesDialog />
      <ExitDialog />
      <ConfirmationDialog />
      <RepairDialog />
      <SortDialog />
    </>
  );
}
