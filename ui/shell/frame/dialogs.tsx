/** The dialogs that may lie over any page. The later ones lie on top. */
import { ComparisonDialog } from "../../../catalogue/discogs/comparison-dialog";
import { RepairDialog } from "../../../exchange/repair-dialog";
import { DetailsDialog } from "../../collection/details/details-dialog";
import { GenreDialog } from "../../collection/genres/genre-dialog";
import { MediaEditorDialog } from "../../collection/media-editor-dialog";
import { ReleaseDialog } from "../../collection/releases/release-dialog";
import { SearchModeDialog } from "../../collection/search/search-mode-dialog";
import { SortDialog } from "../../collection/search/sort-dialog";
import { VoiceCancelDialog } from "../../collection/voice-cancel-dialog";
import { CrestInfoDialog } from "../help/crest-dialog";
import { useRoot } from "../root/context";
import { ConfirmationDialog } from "./confirmation/confirmation-dialog";
import { DemoOffer } from "./demo-offer";
import { DropChoicesPrompt, ExitDialog, UnsavedChangesDialog } from "./exit-dialogs";

export function RootDialogs() {
  const { language, stopVoiceActivity } = useRoot();
  return (
    <>
      <SearchModeDialog />
      <GenreDialog />
      <CrestInfoDialog />
      <VoiceCancelDialog lang={language()} onConfirmed={stopVoiceActivity} />
      <DemoOffer />
      <DetailsDialog />
      <MediaEditorDialog />
      <UnsavedChangesDialog />
      <ReleaseDialog />
      <ComparisonDialog />
      <ConfirmationDialog />
      <RepairDialog />
      <SortDialog />
      <ExitDialog />
      <DropChoicesPrompt />
    </>
  );
}
