/** The dialogs that may lie over any page. The later ones lie on top. */
import { DemoOffer } from "./demo-offer";
import { ExitDialog, UnsavedChangesDialog } from "./exit-dialogs";

export function RootDialogs() {
  return (
    <>
      <DemoOffer />
      <UnsavedChangesDialog />
      <ExitDialog />
    </>
  );
}
