/** The requests that set up the folder that is shared by a link. The link itself never leaves the share. */
import { CodedError } from "../../shared/errors";
import type { Library, MusicHandlers } from "../library";

type ShareActions = MusicHandlers<
  "privateSourceStatus2001" | "privateSourceCheck3000" | "privateSourceSave2001"
>;

export function createShareRequests(library: Library): ShareActions {
  const { ownedCloud1990: share, personalHome6800 } = library.options;

  // Hands back the operation for the caller to run, or throws `source_forbidden` when there is no
  // share, when the share lacks this operation, or when `personalHome6800` is set and the mode is
  // anything but "travel". An unset mode therefore counts as being at home.
  function requireShare<Operation>(operation: Operation | undefined): Operation {
    const isAtHome = personalHome6800 && library.device.settings.sourceMode6800 !== "travel";
    if (operation && !isAtHome) return operation;
    throw new CodedError("source_forbidden", "OneDrive-Quelle nicht verfügbar.");
  }

  return {
    // Goes round `requireShare`, so that asking for the status gives an answer with three times
    // false where the other two requests fail.
    privateSourceStatus2001: async () =>
      (await share?.settingsStatus?.()) ?? { editable: false, configured: false, restartRequired: false },

    privateSourceCheck3000: async ({ link }) => requireShare(share?.checkSettings)(link),

    async privateSourceSave2001({ link }) {
      const status = await requireShare(share?.saveSettings)(link);
      // Comes only after the save has succeeded, so a refused link neither raises the revision nor
      // stops running reads.
      library.sources.changedSources3000();
      if (library.sources.isEnabled("share1990")) {
        // Not awaited, and its failure is swallowed: the link is already saved, so a failed
        // refresh mustn't turn the answer into an error.
        library.extensions.refreshCloud1990(true).catch(() => undefined);
      }
      return { ...status, settings: library.sources.publicSettings() };
    },
  };
}
