/** The dialogs of the music page, each drawn while it is open. */
import type { ReactNode } from "react";
import { AlbumPlaybackDialog1600 } from "./album/album-dialog";
import { ExcludedTitlesDialog } from "./list/excluded-dialog";
import { FileDetailsDialog } from "./list/file-details";
import { FiltersDialog } from "./list/filters";
import { PlaylistDeletionDialog, PlaylistNameDialog } from "./list/playlists";
import { ViewDialog } from "./list/view-dialog";
import { LanguagesDialog, LinksDialog, TitleGenresDialog } from "./management/assignments";
import { TitleDetailsDialog } from "./management/details-dialog";
import { GenresDialog } from "./management/genre-editor";
import { ImportedIndexDialog } from "./management/index-import";
import type { MusicPageState, PageDialogs } from "./page/state";
import { QueueDialog } from "./queue/queue-dialog";
import { WishesDialog } from "./rows/wishes";
import { useIsBlocked, useLabels, useMusicPage, usePageState } from "./screens/context";
import { MusicDialog1500 } from "./screens/music-dialog";

const dialogs: Partial<Record<keyof PageDialogs, () => ReactNode>> = {
  filters: FiltersDialog,
  queue: QueueDialog,
  actions: ActionsDialog,
  album: AlbumPlaybackDialog1600,
  details: TitleDetailsDialog,
  files: FileDetailsDialog,
  links: LinksDialog,
  languages: LanguagesDialog,
  titleGenres: TitleGenresDialog,
  // Over the one above, which leads to it.
  genres: GenresDialog,
  playlistName: PlaylistNameDialog,
  playlistDeletion: PlaylistDeletionDialog,
  excluded: ExcludedTitlesDialog,
  wishes: WishesDialog,
  importedIndex: ImportedIndexDialog,
  view: ViewDialog,
};

/** Dialogs that outlast a change of the page's face, but show on one of them only. */
const faces: Partial<Record<string, MusicPageState["mode"]>> = { excluded: "management", wishes: "player" };

type DialogPlace = "main" | "library" | "queue";

/** Those that belong to the list show where it does. */
const ofLibrary = new Set(["actions", "files", "filters", "playlistDeletion", "view", "wishes"]);

/** Each dialog opens in the window in which it was asked for. */
function placeOf(name: string, { playlistName }: PageDialogs, windows: readonly DialogPlace[]): DialogPlace {
  const isOfLibrary = ofLibrary.has(name) || (name === "playlistName" && !playlistName?.ofQueue);
  const wanted = isOfLibrary ? "library" : name === "playlistName" ? "queue" : "main";
  return windows.includes(wanted) ? wanted : "main";
}

export function MusicDialogs({ place = "main" }: { place?: DialogPlace }) {
  const mode = usePageState((state) => state.mode);
  const open = usePageState((state) => state.dialogs);
  const hasLibrary = usePageState((state) => state.libraryWindow);
  const hasQueue = usePageState((state) => state.queueWindow);
  const isAsking = usePageState((state) => state.pendingSearch !== "");
  const windows: DialogPlace[] = [
    ...(hasLibrary ? ["library" as const] : []),
    ...(hasQueue ? ["queue" as const] : []),
  ];
  return (
    <>
      {Object.entries(dialogs).map(
        ([name, Dialog]) =>
          open[name as keyof PageDialogs] !== undefined &&
          (faces[name] ?? mode) === mode &&
          placeOf(name, open, windows) === place && <Dialog key={name} />,
      )}
      {isAsking && place === (hasLibrary ? "library" : "main") && <SearchModeDialog />}
    </>
  );
}

function SearchModeDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const query = usePageState((state) => state.pendingSearch);
  return (
    <MusicDialog1500
      t={text}
      title={text("searchMode")}
      onClose={() => page.state.set({ pendingSearch: "" })}
    >
      <p>{text("searchModePrompt", { query })}</p>
      <div className="dialog-actions">
        <button type="button" data-field-id1988={3663} onClick={() => page.chooseSearchMode("start")}>
          {text("searchStart")}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988={3664}
          onClick={() => page.chooseSearchMode("text")}
        >
          {text("searchText")}
        </button>
      </div>
    </MusicDialog1500>
  );
}

function ActionsDialog() {
  const page = useMusicPage();
  const { text } = useLabels();
  const selection = usePageState((state) => state.selection);
  const records = usePageState((state) => state.records);
  const playlists = usePageState((state) => state.playlists);
  const total = usePageState((state) => state.total);
  const isLoading = usePageState((state) => state.listLoading);
  const isBlocked = useIsBlocked() || isLoading;
  const hasSelection = selection.size > 0;
  const ids = hasSelection ? [...selection] : records.map(({ id }) => id);
  const run = (action: () => unknown) => {
    page.closeDialog("actions");
    action();
  };
  return (
    <MusicDialog1500 t={text} title={text("actions")} onClose={() => page.closeDialog("actions")}>
      <p className="quiet">{text("selectedCount", { count: selection.size })}</p>
      <div className="stack actions">
        <button
          type="button"
          className="primary"
          data-field-id1988={3508}
          disabled={isBlocked || ids.length === 0}
          onClick={() => run(() => page.playMusicIds1500(ids))}
        >
          {text(hasSelection ? "playSelected" : "playVisible")}
        </button>
        <button
          type="button"
          data-field-id1988={3509}
          data-help1602={text("shuffleResultsHelp1600")}
          disabled={isBlocked || total === 0}
          onClick={() => run(page.shuffleAllResults)}
        >
          {text("shuffleResults1600")}
        </button>
        <button
          type="button"
          data-field-id1988={3510}
          disabled={isBlocked || ids.length === 0}
          onClick={() => run(() => page.appendMusicIds1500(ids))}
        >
          {text(hasSelection ? "queueSelected" : "addVisible")}
        </button>
        <button
          type="button"
          data-field-id1988={3511}
          disabled={isBlocked || total === 0}
          onClick={() => run(page.queueAllResults)}
        >
          {text("allResultsQueue")}
        </button>
        {hasSelection && playlists.length > 0 && (
          <label className="field" data-field-id1988={3661}>
            {text("addPlaylist")}
            <select
              data-field-id1988={3662}
              value=""
              disabled={isBlocked}
              onChange={({ target }) => run(() => page.addToPlaylist(target.value, selection))}
            >
              <option value="">{text("choosePlaylist")}</option>
              {playlists.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </select>
          </label>
        )}
        {hasSelection && (
          <button
            type="button"
            data-field-id1988={3996}
            disabled={isBlocked}
            onClick={() => run(() => page.openDialog({ playlistName: { ids } }))}
          >
            {text("createPlaylist")}
          </button>
        )}
      </div>
    </MusicDialog1500>
  );
}
